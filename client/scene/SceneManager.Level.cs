using System.Globalization;
using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>The level that is open, and the configuration files that belong to it.</content>
public sealed partial class SceneManager
{
    /// <summary>
    /// The name of the section for each type of entity in a level's distribution file, which lists the entities of the
    /// level.
    /// </summary>
    private static readonly Dictionary<int, string> mDistributions = new()
    {
        [EntityType.Monster] = "monster",
        [EntityType.Npc] = "npc",
        [EntityType.Doodad] = "doodad",
        [EntityType.Plant] = "plant",
    };

    /// <summary>The ID of a level that always counts as a scene for a single player.</summary>
    private const int SINGLE_YH = 6700;

    private static IConfigManager Configs => GlobalContext.streamcfgManager;

    /// <summary>Returns the data of the open level, or empty data before the player enters the game.</summary>
    public SceneData GetSceneData() => mDataMgr?.sceneData ?? default;

    /// <summary>Checks whether the hero can go to another level.</summary>
    /// <returns>0 if possible, -1 if the hero is already there, -2 if the level doesn't exist.</returns>
    public int CheckSceneData(int levelId) => mDataMgr?.CheckSceneData(levelId) ?? 0;

    public bool IsSingleYH() => GetSceneData().levelId == SINGLE_YH;

    public bool HasLevel(int levelId) => mDataMgr is not null && mDataMgr.HasLevel(levelId);

    public bool UpdateLevelData(int levelId, long dungeonId) =>
        mDataMgr is not null && mDataMgr.UpdateLevelData(levelId, dungeonId);

    // In the following names, "Dist" stands for distribution: the file that lists the entities of a level. It has a section
    // ("sub key") for each type of entity, and a record class for each section.

    public string? GetDistFileSubKey(int entityType) => mDistributions.GetValueOrDefault(entityType);
    [Given]
    public string? GetDistCfgClassName(int entityType) =>
        GetDistFileSubKey(entityType) is { } section ? ResourceDefine.distributeDefines[section] : null;
    public string GetDistConfigFileName() => "distribute/" + GetSceneData().levelId.ToString(CultureInfo.InvariantCulture);
    public string GetStoryConfigFileName(int storyId) => "story/" + storyId.ToString(CultureInfo.InvariantCulture);

    public BaseDistributeConfig? GetDistConfig(string key, int entityType)
    {
        string? section = GetDistFileSubKey(entityType);
        return Configs.GetConfigData(GetDistConfigFileName(), key, section) as BaseDistributeConfig;
    }

    /// <summary>Returns the records of all entities of a type that the level's distribution file lists.</summary>
    public List<KxConfig> GetDistConfigs(int entityType)
    {
        string? section = GetDistFileSubKey(entityType);
        return Configs.GetConfigDatas(GetDistConfigFileName(), section);
    }

    public List<KxConfig> GetStoryConfigs(int storyId) => Configs.GetConfigDatas(GetStoryConfigFileName(storyId));

    /// <summary>Loads the configuration of the entities and stories in this level.</summary>
    public void LoadLevelConfig()
    {
        // The level's distribution file has a section for each type of entity.
        foreach (var (section, recordClass) in ResourceDefine.distributeDefines)
            Configs.LoadDynamicConfig(GetDistConfigFileName(), recordClass, section);
        foreach (int story in GetSceneData().mapConfig?.storyList ?? [])
            Configs.LoadDynamicConfig(GetStoryConfigFileName(story), nameof(StoryConfig), null);
    }

    public void ChangeScene(int sceneId, Vector3 scenePos, int type, long dungeonId) =>
        GlobalContext.flowManager.ChangeScene(sceneId, scenePos, type, dungeonId);

    public Vector3 GetSpawnPos() => GetRandomPosition(GetSceneData().mapConfig?.spawnPos);
    [Given] public Vector3 GetRevivePos() => GetRandomPosition(GetSceneData().mapConfig?.revivePos);

    /// <summary>Returns one of the positions, or the origin if there are none.</summary>
    private static Vector3 GetRandomPosition(float[][]? positions) =>
        positions is { Length: > 0 } ? MathHelper.ToVector3(positions[RandomHelper.RandomInt(positions.Length)]) : default;
}
