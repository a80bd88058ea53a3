using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Rules for hits, and the strength of monsters.</content>
public static partial class EntityUtil
{
    /// <summary>The health of monsters that have no formula for it in the tables.</summary>
    public const int DEFAULT_HP = 10000;

    /// <summary>
    /// Evaluates the formulas of all monsters. A value that was set for one monster also applies to the next one,
    /// unless it is set again.
    /// </summary>
    [ThreadStatic]
    private static DefalutParser? monsterPropParser;

    /// <summary>Returns whether both entities are players or deputies.</summary>
    [Given] public static bool IsPvp(EntityData hitter, EntityData hit) =>
        IsPlayerOrDeputy(hitter.coreData.etype) && IsPlayerOrDeputy(hit.coreData.etype);

    /// <summary>Returns whether a hit shows an effect on its target. Hits between players don't.</summary>
    public static bool IsEffectBehit(int sourceType, int targetType) =>
        sourceType != EntityType.None && !(IsPlayerOrDeputy(sourceType) && IsPlayerOrDeputy(targetType));

    /// <summary>Returns the row that adapts a monster's strength to these levels, or null if there is none.</summary>
    public static MonsterFixConfig? GetLevelConfig(IDataScene scene, int fixType, int worldLevel, int heroLevel, int teamLevel) =>
        scene.GetRow<MonsterFixListConfig>(ResourceDefine.MonsterFixCfg, fixType)
            ?.GetFixData(fixType, worldLevel, heroLevel, teamLevel);

    /// <summary>Sets the properties of a monster from its record, unless the server computes them.</summary>
    /// <param name="isForce">
    /// True to set the properties even if the server computes them. The health is set only if the client simulates the
    /// fighter.
    /// </param>
    /// <param name="isBuffMonster">
    /// True if a buff has turned the fighter into this monster. The fighter keeps its level and gets the monster's
    /// speed.
    /// </param>
    public static void ParseMonsterProp(MonsterConfig? config, FightData? data, bool isForce, bool isBuffMonster)
    {
        if (config is null || data is null)
            return;
        if (!isForce && data.isComputedByServer)
            return;
        PropData props = data.propertyData;
        props.SetProp(PropDefine.monsterType, config.monsterType);
        // A fighter that a buff has turned into this monster keeps its own level.
        int level = isBuffMonster ? data.coreProp.GetIntProp(PropDefine.level, withVariation: true) : config.monsterLevel;
        props.SetProp(PropDefine.level, level);

        // The server sends the speed and the health of the monsters that it controls. If it controls a fighter that a buff
        // has turned into a monster, it sends only the health, so the client sets the speed.
        bool isControlledByServer = !data.IsSingleMode();
        if (isControlledByServer && !isBuffMonster)
            return;
        monsterPropParser ??= new();
        DefalutParser formulas = monsterPropParser;
        SetFormulaLevels(formulas, config, props, data.scene);
        props.SetProp(PropDefine.speed, formulas.ParseToInt(config.base_speed));

        if (isControlledByServer)
            return;
        int health = config.isUseFormula ? formulas.ParseToInt(config.base_hpMax) : DEFAULT_HP;
        props.SetProp(PropDefine.hpMax, health);
        props.SetProp(PropDefine.hp, (long)health);
    }

    /// <summary>Sets the variables of the formulas that depend on the levels of the players.</summary>
    private static void SetFormulaLevels(DefalutParser formulas, MonsterConfig config, PropData props, IDataScene scene)
    {
        int worldLevel = props.GetIntProp(PropDefine.worldLv, withVariation: true);
        if (worldLevel <= 0)
            worldLevel = scene.serverLevel;
        int playerLevel = Math.Max(1, props.GetIntProp(PropDefine.playerLv, withVariation: true));
        int teamLevel = Math.Max(1, props.GetIntProp(PropDefine.teamLv, withVariation: true));
        bool hasLevelTable = config.fixType > 0;
        if (!hasLevelTable)
        {
            formulas.SetProp(PropDefine.playerLv, playerLevel);
            formulas.SetProp(PropDefine.teamLv, teamLevel);
            return;
        }
        // The formulas of such a monster use a value from the row for these levels instead of the levels themselves.
        MonsterFixConfig? row = GetLevelConfig(scene, config.fixType, worldLevel, playerLevel, teamLevel);
        if (row is not null)
            formulas.SetProp("fixOne", row.fixOne);
    }

    private static bool IsPlayerOrDeputy(int entityType) =>
        entityType is EntityType.Player or EntityType.Hero or EntityType.Deputy;
}
