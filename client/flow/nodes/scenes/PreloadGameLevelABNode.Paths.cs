using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Node;

/// <content>What can be seen and heard in a place, as far as the tables tell beforehand.</content>
public sealed partial class PreloadGameLevelABNode
{
    private const int PROFESSIONS = 5;
    /// <summary>Who has come this far knows everybody, and doesn't stop to talk.</summary>
    private const int EXPERIENCED = 100;
    /// <summary>The create type of those whom a story brings along itself.</summary>
    private const int OF_STORY = 1;

    private static SceneManager Scene => GlobalContext.sceneManager;

    public List<string> GetPreloadPathsByLevelId(int levelId)
    {
        List<string> paths = [];
        if (levelId != -1 && !GlobalContext.isAuditMode)
            AddPaths(paths, levelId);
        LogHelper.Warning($"{levelId} preload {paths.Count}");
        return paths;
    }

    /// <summary>Adds what isn't empty and not there yet.</summary>
    public static void Append(List<string> sourcePaths, IEnumerable<string?> appendPaths)
    {
        foreach (string? path in appendPaths)
            if (!string.IsNullOrEmpty(path) && !sourcePaths.Contains(path))
                sourcePaths.Add(path);
    }

    public List<int> GetLevelDoodadList() => GetPlaced(EntityType.Doodad);
    public List<int> GetLevelNpcList() => GetPlaced(EntityType.Npc);

    /// <summary>In the open world only the great ones, and whom stories bring along.</summary>
    public List<int> GetLevelMonsterList(bool isDungeon)
    {
        IEnumerable<int> placed = GetPlaced(EntityType.Monster).Where(id =>
            ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, id) is { } monster &&
            (isDungeon || monster.monsterType == MonsterType.BOSS));
        IEnumerable<int> told = (Scene.GetSceneData().mapConfig?.storyList ?? [])
            .SelectMany(Scene.GetStoryConfigs)
            .Select(story => (story as StoryConfig)?.typeTarget)
            .OfType<RoleTargetData>()
            .Where(role => role.createType == OF_STORY)
            .Select(role => role.configId);
        return [.. placed.Union(told)];
    }

    public List<string> GetDoodadRelativePaths(int doodadId) =>
        [GetPathByModelId(ConfigHelper.GetConfig<EntityConfig>(ResourceDefine.DoodadCfg, doodadId)?.modelId ?? 0)];

    public List<string> GetMonsterRelativePaths(int monsterId) =>
        GetBeingPaths(ResourceDefine.MonsterCfg, monsterId, withMotions: true);

    public List<string> GetNPCRelativePaths(int npcId) =>
        GetBeingPaths(ResourceDefine.NpcCfg, npcId, withMotions: false);

    /// <param name="allLoad">With all that his motions bring about.</param>
    public List<string> GetPlayerRelativePaths(int playerId, bool allLoad) =>
        GetBeingPaths(ResourceDefine.PlayerCfg, playerId, allLoad);

    /// <summary>What the hero sees when he comes in.</summary>
    public List<string> GetLevelEffectList(int levelId)
    {
        MapConfig? map = ConfigHelper.GetMap(levelId);
        List<string> paths = [];
        foreach (int effect in map?.intoEffert ?? [])
            Append(paths, GetEffectRelativePaths(effect));
        return paths;
    }

    public List<string> GetLevelSoundList(int levelId) =>
        ConfigHelper.GetMapTable(levelId) is { } table && ConfigHelper.GetConfig<MapConfig>(table, levelId) is { } map
            ? [GetPathByAudioId(map.soundId)]
            : [];

    public string GetPathByModelId(int modelId) =>
        ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath ?? "";

    public string GetPathByAudioId(int audioId) =>
        ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, audioId)?.soundPath ?? "";

    /// <summary>What a model's motions bring about: effects, sounds and what it shoots.</summary>
    public List<string> GetFrameEvent(int modelId)
    {
        List<string> paths = [];
        if (ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, modelId) is { } motions)
            Append(paths, motions.actionDic.Values.SelectMany(GetActionEvent));
        return paths;
    }

    public List<string> GetActionEvent(ActionConfig action)
    {
        List<string> paths = [];
        foreach (int effect in (action.actionEffect ?? []).SelectMany(effect => effect.effectIds ?? []))
            Append(paths, GetEffectRelativePaths(effect));
        Append(paths, (action.audios ?? []).Select(audio => GetPathByAudioId(audio.audioId)));
        foreach (BulletStruct bullet in action.bullet ?? [])
            Append(paths, GetBulletRelativePaths(bullet.bulletId));
        return paths;
    }

    public List<string> GetEffectRelativePaths(int effectId) =>
        ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effectId) is { } effect
            ? [GetPathByModelId(effect.modelId)]
            : [];

    /// <summary>With those that fly on where it ends.</summary>
    public List<string> GetBulletRelativePaths(int bulletId)
    {
        List<string> paths = [];
        AddBullet(paths, bulletId, []);
        return paths;
    }

    /// <summary>The bundle with the textures of the scene.</summary>
    public string GetPreloadNameByLevelId()
    {
        string scene = (Scene.GetSceneData().sceneName ?? "").ToLowerInvariant().Replace('_', '-');
        return $"resources_texture_scene_{scene}.assets";
    }

    private void AddPaths(List<string> paths, int levelId)
    {
        PlayerInfo player = GlobalContext.loginManager.playerInfo;
        bool isDungeon = ConfigHelper.GetMapTable(levelId) == ResourceDefine.LevelCfg;
        if (isDungeon)
            Append(paths, GetLevelDoodadList().SelectMany(GetDoodadRelativePaths));
        Append(paths, GetLevelMonsterList(isDungeon).SelectMany(GetMonsterRelativePaths));
        Append(paths, GetLevelEffectList(levelId));
        if (player.level < EXPERIENCED)
            Append(paths, GetLevelNpcList().SelectMany(GetNPCRelativePaths));
        for (int profession = 1; profession <= PROFESSIONS; profession++)
            Append(paths, GetPlayerRelativePaths(profession, profession == player.prof));
        Append(paths, GetLevelSoundList(levelId));
    }

    private static List<int> GetPlaced(int entityType) =>
        [.. Scene.GetDistConfigs(entityType).OfType<BaseDistributeConfig>().Select(row => row.configId).Distinct()];

    private List<string> GetBeingPaths(string table, int id, bool withMotions)
    {
        if (ConfigHelper.GetConfig<EntityConfig>(table, id) is not { } being ||
            ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, being.modelId) is not { } model)
            return [];
        List<string> paths = [];
        Append(paths, [model.modelPath, model.motionPath]);
        if (withMotions)
            Append(paths, GetFrameEvent(being.modelId));
        return paths;
    }

    /// <param name="seen">A row's followers may lead back to it.</param>
    private void AddBullet(List<string> paths, int bulletId, HashSet<int> seen)
    {
        if (!seen.Add(bulletId) ||
            ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bulletId) is not { } bullet)
            return;
        Append(paths, [GetPathByModelId(bulletId)]);
        if (bullet.durationEndBulletId != 0)
            AddBullet(paths, bullet.durationEndBulletId, seen);
        if (bullet.hitTargetBulletId != 0)
            AddBullet(paths, bullet.hitTargetBulletId, seen);
        Append(paths, (bullet.audios ?? []).Select(audio => GetPathByAudioId(audio.audioId)));
    }
}
