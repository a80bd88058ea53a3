namespace Kestrun.Config;

/// <summary>Says which entity a level creates, where and when.</summary>
public class BaseDistributeConfig : KxConfig
{
    public int id;
    public int configId;
    public int groupId;
    [Needed, Numbers(3)]
    public float[]? spawnPos;
    [Numbers(3)]
    public float[]? spawnRot;
    public bool spawnOnStart;
    public int patrolPathId;
    public bool clientOnly;
}

[RowOf(ResourceDefine.MonsterCfg, Column = nameof(BaseDistributeConfig.configId))]
public sealed class MonsterDistributeConfig : BaseDistributeConfig;

[RowOf(ResourceDefine.NpcCfg, Column = nameof(BaseDistributeConfig.configId))]
public sealed class NpcDistributeConfig : BaseDistributeConfig;

[RowOf(ResourceDefine.PlantCfg, Column = nameof(BaseDistributeConfig.configId))]
public sealed class PlantDistributeConfig : BaseDistributeConfig;

public enum PatrolType
{
    Local = 1,
    Wander = 2,
    Points = 3,
}

public enum NpcType
{
    Default = 1,
    Patrol = 2,
}

public enum PlantType
{
    Default = 1,
}
