using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>Places a doodad in a level. The class of its data depends on the type of the doodad.</summary>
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
    /// <summary>
    /// The map that the teleporter leads to. It is a row of "world" or "level", not of "scene" as the name suggests.
    /// </summary>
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
