using System.Diagnostics.CodeAnalysis;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>The place where the hero is.</content>
public sealed partial class DataMgr
{
    private SceneData mSceneData;

    public SceneData sceneData => mSceneData;

    /// <returns>0 when one can go there, -1 when one is there, -2 when there is no such place.</returns>
    public int CheckSceneData(int levelId)
    {
        if (levelId == mSceneData.levelId)
            return -1;
        if (ConfigHelper.GetMapTable(levelId) is null)
            return 0;
        return FindPlace(levelId, out _, out _) ? 0 : -2;
    }

    /// <summary>The tables know the place.</summary>
    public bool HasPlace(int levelId) => FindPlace(levelId, out _, out _);

    /// <returns>False when that is where one is, or when there is no such place.</returns>
    public bool UpdateLevelData(int levelId, long dungeonId)
    {
        if (levelId == mSceneData.levelId)
        {
            if (dungeonId == mSceneData.dungeonId)
                return false;
        }
        else if (FindPlace(levelId, out MapConfig? map, out SceneConfig? place))
        {
            mSceneData = new SceneData
            {
                levelId = levelId,
                addBuff = (map as WorldConfig)?.addBuff ?? (map as LevelConfig)?.addBuff,
                soundId = map.soundId,
                sceneName = place.sceneName,
                levelName = map.mapName,
                singleScene = map.singleScene,
                sceneConfig = place,
                mapConfig = map,
            };
        }
        else
            return false;
        mSceneData.dungeonId = dungeonId;

        KxListValue values = KxKeyValuePool.GetListValue();
        values.AddValue("levelId", levelId);
        values.AddValue("dungeonId", dungeonId);
        mScene.TellScripts(KxDataType.Scene, values.GetList());
        values.Destory();
        return true;
    }

    private static bool FindPlace(int levelId, [NotNullWhen(true)] out MapConfig? map,
        [NotNullWhen(true)] out SceneConfig? place)
    {
        map = ConfigHelper.GetMapTable(levelId) is { } table ? ConfigHelper.GetConfig<MapConfig>(table, levelId) : null;
        place = map is null ? null : ConfigHelper.GetConfig<SceneConfig>(ResourceDefine.SceneCfg, map.sceneId);
        return map is not null && place is not null;
    }
}
