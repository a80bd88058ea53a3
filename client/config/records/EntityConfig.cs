namespace Kestrun.Config;

/// <summary>The columns that the tables of all kinds of entities share.</summary>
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

    /// <summary>The item ID of the mount that this NPC lends to players.</summary>
    [RowOf(ResourceDefine.MagicCfg)]
    public int lends;
}

public sealed class PlantConfig : EntityConfig
{
    /// <summary>The item that a player gets by gathering the plant.</summary>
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

/// <summary>Loot, which flies to the entity that picks it up.</summary>
public sealed class LootConfig : EntityConfig
{
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectId;

    /// <summary>
    /// The effect that shows the loot's quality while it lies on the ground. It is an effect ID, not a model ID as the
    /// name suggests.
    /// </summary>
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectModelid;

    public float duration;
    public bool isFlyModel;
}

public sealed class DropConfig : EntityConfig
{
    public int goodsId;

    /// <summary>The loot model that flies to a monster when it steals this item.</summary>
    [Needed, RowOf(ResourceDefine.LootCfg)]
    public int lootId;
}
