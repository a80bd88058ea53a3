using System.Diagnostics.CodeAnalysis;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>The level that the hero is in.</content>
public sealed partial class DataMgr
{
    private SceneData mSceneData;

    public SceneData sceneData => mSceneData;

    /// <summary>Returns whether the hero can go to a level.</summary>
    /// <returns>
    /// -1 if the hero is already in this level, -2 if the tables don't contain it, otherwise 0. IDs outside the ranges
    /// of all tables also return 0.
    /// </returns>
    public int CheckSceneData(int levelId)
    {
        if (levelId == mSceneData.levelId)
            return -1;
        if (ConfigHelper.GetMapTable(levelId) is null)
            return 0;
        return TryFindLevel(levelId, out _, out _) ? 0 : -2;
    }

    /// <summary>Returns whether the tables contain this level.</summary>
    public bool HasLevel(int levelId) => TryFindLevel(levelId, out _, out _);

    /// <summary>Switches to another level or to another dungeon, and sends the new IDs to the scripts.</summary>
    /// <returns>False if neither ID has changed, or if the tables don't contain the level.</returns>
    public bool UpdateLevelData(int levelId, long dungeonId)
    {
        bool isSameLevel = levelId == mSceneData.levelId;
        if (isSameLevel && dungeonId == mSceneData.dungeonId)
            return false;
        if (!isSameLevel)
        {
            if (!TryFindLevel(levelId, out MapConfig? map, out SceneConfig? scene))
                return false;
            mSceneData = new SceneData
            {
                levelId = levelId,
                addBuff = (map as WorldConfig)?.addBuff ?? (map as LevelConfig)?.addBuff,
                soundId = map.soundId,
                sceneName = scene.sceneName,
                levelName = map.mapName,
                singleScene = map.singleScene,
                sceneConfig = scene,
                mapConfig = map,
            };
        }
        mSceneData.dungeonId = dungeonId;

        KxListValue values = KxKeyValuePool.GetListValue();
        values.AddValue("levelId", levelId);
        values.AddValue("dungeonId", dungeonId);
        mScene.SendToScripts(KxDataType.Scene, values.GetList());
        values.Destory();
        return true;
    }

    private static bool TryFindLevel(int levelId, [NotNullWhen(true)] out MapConfig? map,
        [NotNullWhen(true)] out SceneConfig? scene)
    {
        string? table = ConfigHelper.GetMapTable(levelId);
        map = table is null ? null : ConfigHelper.GetConfig<MapConfig>(table, levelId);
        scene = map is null ? null : ConfigHelper.GetConfig<SceneConfig>(ResourceDefine.SceneCfg, map.sceneId);
        return map is not null && scene is not null;
    }
}
