namespace Kestrun.Config;

/// <summary>A map: a scene, with the rules that apply when it is played.</summary>
public class MapConfig : KxConfig
{
    [Needed, RowOf(ResourceDefine.SceneCfg)]
    public int sceneId;
    public string? mapName;
    [RowOf(ResourceDefine.SoundCfg)]
    public int soundId;
    /// <summary>
    /// A number with which servers can distinguish types of maps. Kestrun itself doesn't use this column.
    /// </summary>
    public int sceneType;
    [Needed, Numbers(3)]
    public float[][]? spawnPos;
    [Needed, Numbers(3)]
    public float[][]? revivePos;
    public int[]? notAllowOper;
    public bool singleScene;
    /// <summary>
    /// The first number is the camera's angle in degrees, which dropped items use to turn to the camera. The second
    /// number is the camera's maximum distance from the hero in metres.
    /// </summary>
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
