using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Node;

/// <content>Finds out from the tables which assets a scene will probably need.</content>
public sealed partial class PreloadGameLevelABNode
{
    private const int PROFESSION_COUNT = 5;
    /// <summary>
    /// From this player level on, NPCs aren't preloaded, because experienced players rarely talk to them.
    /// </summary>
    private const int EXPERIENCED_LEVEL = 100;
    /// <summary>
    /// The value of <see cref="RoleTargetData.createType"/> for monsters that a story brings into the scene.
    /// </summary>
    private const int CREATED_BY_STORY = 1;

    private static SceneManager Scene => GlobalContext.sceneManager;

    public List<string> GetPreloadPathsByLevelId(int levelId)
    {
        List<string> paths = [];
        if (levelId != -1 && !GlobalContext.isAuditMode)
            AddScenePaths(paths, levelId);
        LogHelper.Warning($"{levelId} preload {paths.Count}");
        return paths;
    }

    /// <summary>Adds the paths that aren't empty and aren't in the list yet.</summary>
    public static void Append(List<string> sourcePaths, IEnumerable<string?> appendPaths)
    {
        foreach (string? path in appendPaths)
        {
            if (!string.IsNullOrEmpty(path) && !sourcePaths.Contains(path))
                sourcePaths.Add(path);
        }
    }

    public List<int> GetLevelDoodadList() => GetPlacedEntities(EntityType.Doodad);
    public List<int> GetLevelNpcList() => GetPlacedEntities(EntityType.Npc);

    /// <summary>
    /// Returns the monsters of the scene. Outside of dungeons these are only the bosses and the monsters of stories.
    /// </summary>
    public List<int> GetLevelMonsterList(bool isDungeon)
    {
        List<int> monsters = [];
        foreach (int id in GetPlacedEntities(EntityType.Monster))
        {
            var monster = ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, id);
            if (monster is not null && (isDungeon || monster.monsterType == MonsterType.BOSS))
                monsters.Add(id);
        }

        return [.. monsters.Union(GetStoryMonsters())];
    }

    private static IEnumerable<int> GetStoryMonsters() => (Scene.GetSceneData().mapConfig?.storyList ?? [])
        .SelectMany(Scene.GetStoryConfigs)
        .Select(story => (story as StoryConfig)?.typeTarget)
        .OfType<RoleTargetData>()
        .Where(role => role.createType == CREATED_BY_STORY)
        .Select(role => role.configId);

    public List<string> GetDoodadRelativePaths(int doodadId)
    {
        var doodad = ConfigHelper.GetConfig<EntityConfig>(ResourceDefine.DoodadCfg, doodadId);
        return [GetPathByModelId(doodad?.modelId ?? 0)];
    }

    public List<string> GetMonsterRelativePaths(int monsterId) =>
        GetEntityPaths(ResourceDefine.MonsterCfg, monsterId, withMotions: true);

    public List<string> GetNPCRelativePaths(int npcId) =>
        GetEntityPaths(ResourceDefine.NpcCfg, npcId, withMotions: false);

    /// <param name="allLoad">True to include the effects, sounds and bullets of the player's motions.</param>
    public List<string> GetPlayerRelativePaths(int playerId, bool allLoad) =>
        GetEntityPaths(ResourceDefine.PlayerCfg, playerId, allLoad);

    /// <summary>Returns the effects that appear when the hero enters the scene.</summary>
    public List<string> GetLevelEffectList(int levelId)
    {
        MapConfig? map = ConfigHelper.GetMap(levelId);
        List<string> paths = [];
        foreach (int effect in map?.intoEffert ?? [])
            Append(paths, GetEffectRelativePaths(effect));
        return paths;
    }

    public List<string> GetLevelSoundList(int levelId)
    {
        string? table = ConfigHelper.GetMapTable(levelId);
        if (table is null)
            return [];
        var map = ConfigHelper.GetConfig<MapConfig>(table, levelId);
        return map is null ? [] : [GetPathByAudioId(map.soundId)];
    }

    public string GetPathByModelId(int modelId) =>
        ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath ?? "";

    public string GetPathByAudioId(int audioId) =>
        ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, audioId)?.soundPath ?? "";

    /// <summary>Returns the effects, sounds and bullets that belong to a model's motions.</summary>
    public List<string> GetFrameEvent(int modelId)
    {
        List<string> paths = [];
        var motions = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, modelId);
        if (motions is not null)
            Append(paths, motions.actionDic.Values.SelectMany(GetActionEvent));
        return paths;
    }

    public List<string> GetActionEvent(ActionConfig action)
    {
        // The events of a motion show effects, play sounds and fire bullets. These are the paths of their assets.
        List<string> paths = [];
        foreach (int effect in (action.actionEffect ?? []).SelectMany(effect => effect.effectIds ?? []))
            Append(paths, GetEffectRelativePaths(effect));
        Append(paths, (action.audios ?? []).Select(audio => GetPathByAudioId(audio.audioId)));
        foreach (BulletStruct bullet in action.bullet ?? [])
            Append(paths, GetBulletRelativePaths(bullet.bulletId));
        return paths;
    }

    public List<string> GetEffectRelativePaths(int effectId)
    {
        var effect = ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effectId);
        return effect is null ? [] : [GetPathByModelId(effect.modelId)];
    }

    /// <summary>Returns the assets of a bullet, and of the bullets that follow it.</summary>
    public List<string> GetBulletRelativePaths(int bulletId)
    {
        List<string> paths = [];
        AddBullet(paths, bulletId, addedIds: []);
        return paths;
    }

    /// <summary>Returns the name of the bundle with the textures of the scene.</summary>
    public string GetPreloadNameByLevelId()
    {
        string scene = (Scene.GetSceneData().sceneName ?? "").ToLowerInvariant().Replace('_', '-');
        return $"resources_texture_scene_{scene}.assets";
    }

    private void AddScenePaths(List<string> paths, int levelId)
    {
        PlayerInfo player = GlobalContext.loginManager.playerInfo;
        bool isDungeon = ConfigHelper.GetMapTable(levelId) == ResourceDefine.LevelCfg;
        if (isDungeon)
            Append(paths, GetLevelDoodadList().SelectMany(GetDoodadRelativePaths));
        Append(paths, GetLevelMonsterList(isDungeon).SelectMany(GetMonsterRelativePaths));
        Append(paths, GetLevelEffectList(levelId));
        if (player.level < EXPERIENCED_LEVEL)
            Append(paths, GetLevelNpcList().SelectMany(GetNPCRelativePaths));
        // Only the player's own profession needs the effects and sounds of its motions at once.
        for (int profession = 1; profession <= PROFESSION_COUNT; profession++)
            Append(paths, GetPlayerRelativePaths(profession, allLoad: profession == player.prof));
        Append(paths, GetLevelSoundList(levelId));
    }

    private static List<int> GetPlacedEntities(int entityType) =>
        [.. Scene.GetDistConfigs(entityType).OfType<BaseDistributeConfig>().Select(row => row.configId).Distinct()];

    private List<string> GetEntityPaths(string table, int id, bool withMotions)
    {
        var entity = ConfigHelper.GetConfig<EntityConfig>(table, id);
        if (entity is null)
            return [];
        var model = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, entity.modelId);
        if (model is null)
            return [];

        List<string> paths = [];
        Append(paths, [model.modelPath, model.motionPath]);
        if (withMotions)
            Append(paths, GetFrameEvent(entity.modelId));
        return paths;
    }

    /// <summary>Adds the assets of a bullet, and of the bullets that follow it.</summary>
    /// <param name="addedIds">
    /// The IDs of the bullets that were already added, because the followers of a bullet may lead back to it.
    /// </param>
    private void AddBullet(List<string> paths, int bulletId, HashSet<int> addedIds)
    {
        bool isNew = addedIds.Add(bulletId);
        if (!isNew)
            return;
        var bullet = ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bulletId);
        if (bullet is null)
            return;

        // The model of a bullet has the same ID as the bullet.
        Append(paths, [GetPathByModelId(bulletId)]);
        if (bullet.durationEndBulletId != 0)
            AddBullet(paths, bullet.durationEndBulletId, addedIds);
        if (bullet.hitTargetBulletId != 0)
            AddBullet(paths, bullet.hitTargetBulletId, addedIds);
        Append(paths, (bullet.audios ?? []).Select(audio => GetPathByAudioId(audio.audioId)));
    }
}
