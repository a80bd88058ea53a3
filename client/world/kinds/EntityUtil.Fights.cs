using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Who fights whom, with which strength.</content>
public static partial class EntityUtil
{
    /// <summary>The life of a monster whose record has no formula for it.</summary>
    public const int DEFAULT_LIFE = 10000;

    /// <summary>Numbers that one monster's formulas were given stay for those of the next.</summary>
    [ThreadStatic]
    private static DefalutParser? monsterPropParser;

    /// <summary>Players fight among themselves.</summary>
    [Given] public static bool IsPvp(EntityData hitter, EntityData hit) =>
        IsPlayer(hitter.coreData.etype) && IsPlayer(hit.coreData.etype);

    /// <summary>Whether a blow shows on whom it hits.</summary>
    public static bool IsEffectBehit(int sourceType, int targetType) =>
        sourceType != EntityType.None && !(IsPlayer(sourceType) && IsPlayer(targetType));

    /// <summary>The correction of a monster's strength.</summary>
    public static MonsterFixConfig? GetLevelConfig(IDataScene scene, int fixType, int worldLevel, int heroLevel, int teamLevel) =>
        scene.GetRow<MonsterFixListConfig>(ResourceDefine.MonsterFixCfg, fixType)
            ?.GetFixData(fixType, worldLevel, heroLevel, teamLevel);

    /// <summary>Gives a monster the strength of its record, as far as it is the client that decides it.</summary>
    /// <param name="isForce">Also where the server decides, but for its life.</param>
    /// <param name="isBuffMonster">Somebody was turned into it, and keeps his level. He goes as fast as it does.</param>
    public static void ParseMonsterProp(MonsterConfig? config, FightData? data, bool isForce, bool isBuffMonster)
    {
        if (config is null || data is null)
            return;
        IDataScene scene = data.scene;
        if (!isForce && data.isLed)
            return;
        PropData props = data.propertyData;
        props.SetProp(PropDefine.monsterType, config.monsterType);
        props.SetProp(PropDefine.level, isBuffMonster ? data.coreProp.GetIntProp(PropDefine.level, true) : config.monsterLevel);
        if (!data.IsSingleMode() && !isBuffMonster)
            return;

        DefalutParser formulas = monsterPropParser ??= new();
        SetLevels(formulas, config, props, scene);
        props.SetProp(PropDefine.speed, formulas.ParseToInt(config.base_speed));
        if (!data.IsSingleMode())
            return;
        int life = config.isUseFormula ? formulas.ParseToInt(config.base_hpMax) : DEFAULT_LIFE;
        props.SetProp(PropDefine.hpMax, life);
        props.SetProp(PropDefine.hp, (long)life);
    }

    private static void SetLevels(DefalutParser formulas, MonsterConfig config, PropData props, IDataScene scene)
    {
        int world = props.GetIntProp(PropDefine.worldLv, true);
        if (world <= 0)
            world = scene.serverLevel;
        int player = Math.Max(1, props.GetIntProp(PropDefine.playerLv, true));
        int team = Math.Max(1, props.GetIntProp(PropDefine.teamLv, true));
        if (config.fixType <= 0)
        {
            formulas.SetProp(PropDefine.playerLv, player);
            formulas.SetProp(PropDefine.teamLv, team);
        }
        else if (GetLevelConfig(scene, config.fixType, world, player, team) is { } fix)
            formulas.SetProp("fixOne", fix.fixOne);
    }

    private static bool IsPlayer(int entityType) =>
        entityType is EntityType.Player or EntityType.Hero or EntityType.Deputy;
}
