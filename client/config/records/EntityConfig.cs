namespace Kestrun.Config;

/// <summary>What the records of all kinds of entities share.</summary>
public class EntityConfig : KxConfig
{
    [OwnKey]
    public int configId;
    [Needed, RowOf(ResourceDefine.ModelCfg)]
    public int modelId;
    public string? name;
}

public sealed class NpcConfig : EntityConfig
{
    public int showProbability;

    /// <summary>The horse that he lends.</summary>
    [RowOf(ResourceDefine.MagicCfg)]
    public int lends;
}

public sealed class PlantConfig : EntityConfig
{
    /// <summary>What one has of it.</summary>
    [Needed, RowOf(ResourceDefine.GoodsCfg)]
    public int crop;
}

public sealed class PetConfig : EntityConfig
{
    public int id;
    [Needed, RowOf(ResourceDefine.ExpreCfg)]
    public int normalSkill;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int skillId;
    public int showProbability;
    public int base_speed;
    public bool isChild;
}

public sealed class DeputyConfig : EntityConfig
{
    [Needed, RowOf(ResourceDefine.ExpreCfg)]
    public int normalSkillId;
    [Needed, RowOf(ResourceDefine.ExpreCfg)]
    public int[]? skillIds;
}

/// <summary>Something that flies to whoever picks it up.</summary>
public sealed class LootConfig : EntityConfig
{
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectId;

    /// <summary>An effect, whatever its name says: it shows the loot's quality while that lies there.</summary>
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectModelid;

    public float duration;
    public bool isFlyModel;
}

public sealed class DropConfig : EntityConfig
{
    public int goodsId;

    /// <summary>What flies to whoever steals it.</summary>
    [Needed, RowOf(ResourceDefine.LootCfg)]
    public int lootId;
}
