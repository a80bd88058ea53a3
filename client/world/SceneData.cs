using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The place where the hero is.</summary>
public struct SceneData
{
    public int levelId;
    public long dungeonId;
    /// <summary>Buffs that the hero gets where he plays alone.</summary>
    public int[]? addBuff;
    public int soundId;
    public string? sceneName;
    public string? levelName;
    /// <summary>Everybody plays this place for himself.</summary>
    public bool singleScene;
    public SceneConfig? sceneConfig;
    public MapConfig? mapConfig;
}
