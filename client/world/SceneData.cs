using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Describes the level that the hero is in.</summary>
public struct SceneData
{
    public int levelId;
    public long dungeonId;
    /// <summary>Buffs that the hero gets if this is a single-player level.</summary>
    public int[]? addBuff;
    public int soundId;
    public string? sceneName;
    public string? levelName;
    /// <summary>True if each player is alone in their own copy of the level.</summary>
    public bool singleScene;
    public SceneConfig? sceneConfig;
    public MapConfig? mapConfig;
}
