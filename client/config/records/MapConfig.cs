namespace Kestrun.Config;

/// <summary>A place to play: a scene with the rules that hold in it.</summary>
public class MapConfig : KxConfig
{
    [Needed, RowOf(ResourceDefine.SceneCfg)]
    public int sceneId;
    public string? mapName;
    [RowOf(ResourceDefine.SoundCfg)]
    public int soundId;
    /// <summary>For servers that know places by it; nothing here does.</summary>
    public int sceneType;
    [Needed, Numbers(3)]
    public float[][]? spawnPos;
    [Needed, Numbers(3)]
    public float[][]? revivePos;
    public int[]? notAllowOper;
    public bool singleScene;
    /// <summary>Degrees by which things turn to the camera, and how many metres this may be away from the hero.</summary>
    [Needed, Numbers(2, OrMore = true)]
    public float[]? cameraParameter;
    [RowOf(ResourceDefine.EffectCfg)]
    public int[]? intoEffert;
    public int[]? storyList;
}

public sealed class WorldConfig : MapConfig
{
    [OwnKey]
    public int id;
    [RowOf(ResourceDefine.BuffCfg)]
    public int[]? addBuff;
}

public sealed class LevelConfig : MapConfig
{
    [OwnKey]
    public int id;
    [RowOf(ResourceDefine.BuffCfg)]
    public int[]? addBuff;
}
