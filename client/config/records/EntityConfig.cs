namespace Kestrun.Config;

/// <summary>What the records of all kinds of entities share.</summary>
public class EntityConfig : KxConfig
{
    public int configId;
    public int modelId;
    public string? name;
}

public sealed class NpcConfig : EntityConfig
{
    public int showProbability;
}

public sealed class PlantConfig : EntityConfig;

public sealed class PetConfig : EntityConfig
{
    public int id;
    public int normalSkill;
    public int skillId;
    public int showProbability;
    public int base_speed;
    public bool isChild;
}

public sealed class DeputyConfig : EntityConfig
{
    public int normalSkillId;
    public int[]? skillIds;
}

/// <summary>Something that flies to whoever picks it up.</summary>
public sealed class LootConfig : EntityConfig
{
    public int effectId;
    public int effectModelid;
    public float duration;
    public bool isFlyModel;
}

public sealed class DropConfig : EntityConfig
{
    public int goodsId;
}
