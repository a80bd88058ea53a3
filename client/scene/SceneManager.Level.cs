using System.Globalization;
using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Game;

/// <content>The place where the hero is, and what its files say.</content>
public sealed partial class SceneManager
{
    /// <summary>The part of a level's file that places each kind.</summary>
    private static readonly Dictionary<int, string> mDistributions = new()
    {
        [EntityType.Monster] = "monster",
        [EntityType.Npc] = "npc",
        [EntityType.Doodad] = "doodad",
        [EntityType.Plant] = "plant",
    };

    /// <summary>A place with rules of its own.</summary>
    private const int SINGLE_YH = 6700;

    private static IConfigManager Store => GlobalContext.streamcfgManager;

    /// <summary>Empty before the game.</summary>
    public SceneData GetSceneData() => mDataMgr?.sceneData ?? default;

    /// <returns>0 when one can go there, -1 when one is there, -2 when there is no such place.</returns>
    public int CheckSceneData(int levelId) => mDataMgr?.CheckSceneData(levelId) ?? 0;

    public bool IsSingleYH() => GetSceneData().levelId == SINGLE_YH;

    public bool HasPlace(int levelId) => mDataMgr is not null && mDataMgr.HasPlace(levelId);

    public bool UpdateLevelData(int levelId, long dungeonId) =>
        mDataMgr is not null && mDataMgr.UpdateLevelData(levelId, dungeonId);

    public string? GetDistFileSubKey(int entityType) => mDistributions.GetValueOrDefault(entityType);
    [Given]
    public string? GetDistCfgClassName(int entityType) =>
        GetDistFileSubKey(entityType) is { } part ? ResourceDefine.distributeDefines[part] : null;
    public string GetDistConfigFileName() => "distribute/" + GetSceneData().levelId.ToString(CultureInfo.InvariantCulture);
    public string GetStoryConfigFileName(int storyId) => "story/" + storyId.ToString(CultureInfo.InvariantCulture);

    public BaseDistributeConfig? GetDistConfig(string key, int entityType) =>
        Store.GetConfigData(GetDistConfigFileName(), key, GetDistFileSubKey(entityType)) as BaseDistributeConfig;

    public List<KxConfig> GetDistConfigs(int entityType) =>
        Store.GetConfigDatas(GetDistConfigFileName(), GetDistFileSubKey(entityType));

    public List<KxConfig> GetStoryConfigs(int storyId) => Store.GetConfigDatas(GetStoryConfigFileName(storyId));

    /// <summary>Reads whom the level places and the stories that are told there.</summary>
    public void LoadLevelConfig()
    {
        foreach (var (subKey, record) in ResourceDefine.distributeDefines)
            Store.LoadDynamicConfig(GetDistConfigFileName(), record, subKey);
        foreach (int story in GetSceneData().mapConfig?.storyList ?? [])
            Store.LoadDynamicConfig(GetStoryConfigFileName(story), nameof(StoryConfig), null);
    }

    public void ChangeScene(int sceneId, Vector3 scenePos, int type, long dungeonId) =>
        GlobalContext.flowManager.ChangeScene(sceneId, scenePos, type, dungeonId);

    public Vector3 GetSpawnPos() => Choose(GetSceneData().mapConfig?.spawnPos);
    [Given] public Vector3 GetRevivePos() => Choose(GetSceneData().mapConfig?.revivePos);

    private static Vector3 Choose(float[][]? positions) =>
        positions is { Length: > 0 } ? MathHelper.ToVector3(positions[RandomHelper.RandomInt(positions.Length)]) : default;
}
