using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>A doodad of a level. What its data holds depends on its type.</summary>
[RowOf(ResourceDefine.DoodadCfg, Column = nameof(BaseDistributeConfig.configId))]
public sealed class DoodadDistributeConfig : BaseDistributeConfig
{
    public PatrolType patrolType;
    public float patrolSpeed;
    public bool isReBron;
    public float reBronTime;
    public DoodadType type;
    [Needed(Where = nameof(type), Is = DoodadType.Teleporter)]
    [Needed(Where = nameof(type), Is = DoodadType.JumpBlock)]
    public BlockData? data;

    public override void ProcessOnLoad(JToken data)
    {
        base.ProcessOnLoad(data);
        if (type == DoodadType.JumpBlock)
            this.data = data["data"]?.ToObject<JumpBlockData>(ConfigHelper.jsonSerializer);
        else if (type == DoodadType.Teleporter)
            this.data = data["data"]?.ToObject<TeleporterBlockData>(ConfigHelper.jsonSerializer);
    }
}

public class BlockData;

public sealed class JumpBlockData : BlockData
{
    /// <summary>The key of the jump's path.</summary>
    [Needed, RowOf(ResourceDefine.JumpPathCfg)]
    public int jumpId;
}

public sealed class TeleporterBlockData : BlockData
{
    [Needed]
    public TeleporterData[]? teleporters;
}

[Given]
public sealed class TeleporterData
{
    /// <summary>The place where one arrives: a map, not one of the table "scene".</summary>
    [Needed, RowOf(ResourceDefine.WorldCfg, ResourceDefine.LevelCfg)]
    public int sceneId;

    public bool isToSpawnPos;
    [Needed(Where = nameof(isToSpawnPos), Is = false), Numbers(3)]
    public float[]? toPos;
    public int storyId;
    public bool isToForward;
    [Numbers(3)]
    public float[]? forward;
}
