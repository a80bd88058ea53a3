namespace Kestrun.Config;

/// <summary>A place to play: a scene with the rules that hold in it.</summary>
public class MapConfig : KxConfig
{
    public int sceneId;
    public string? mapName;
    public int soundId;
    public int sceneType;
    public float[][]? spawnPos;
    public float[][]? revivePos;
    public int[]? notAllowOper;
    public bool singleScene;
    public float[]? cameraParameter;
    public int[]? intoEffert;
    public int[]? storyList;
}

public sealed class WorldConfig : MapConfig
{
    public int id;
    public int[]? addBuff;
}

public sealed class LevelConfig : MapConfig
{
    public int id;
    public int[]? addBuff;
}
