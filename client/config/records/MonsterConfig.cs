namespace Kestrun.Config;

/// <summary>
/// A kind of monster. The columns that begin with "base_" contain formulas, which can use values such as the player's
/// level.
/// </summary>
public sealed class MonsterConfig : EntityConfig
{
    /// <summary>The rank of the monster, which is one of the constants in <see cref="MonsterType"/>.</summary>
    public int monsterType;

    [RowOf(ResourceDefine.MonsterFixCfg)]
    public int fixType;
    [FormulaOf("playerLv", "teamLv", "fixOne")]
    public string? base_speed;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int[]? skillIds;
    [RowOf(ResourceDefine.FeatureCfg)]
    public int[]? featureId;
    public bool isEndure;
    /// <summary>The chance in percent that the monster plays a show motion while it stands idle.</summary>
    public int showProbability;
    public bool isUseAppearMotion;
    public bool isUseFormula;
    /// <summary>The damage that each hit does to the monster; 0 if it depends on the hit.</summary>
    public int fixDamage;
    [RowOf(ResourceDefine.EffectCfg)]
    public int appearEffectID;
    /// <summary>The probability, from 0 to 1, that a killing hit throws the monster away from its attacker.</summary>
    public float dieFlyRate;
    public int monsterLevel;
    /// <summary>
    /// The damage of a hit on the monster, in ten-thousandths of its maximum health. It applies when the client
    /// calculates the fight.
    /// </summary>
    public int clientConsumeHp;
    public string? base_routRate;
    public string? base_block;
    public string? base_blockImmunity;
    public string? base_tenacity;
    public string? base_routImmunity;
    public string? base_dodgeRate;
    public string? base_absorb;
    public string? base_crit;
    public string? base_eleAtk;
    public string? base_absorbImmunity;
    public string? base_revengeImmunity;
    public string? base_revenge;
    public string? base_sunder;
    public string? base_damageReduction;
    public string? base_damagePlus;
    public string? base_critDamage;
    public string? base_eleDef;
    public string? base_atk;
    [Needed(Where = nameof(isUseFormula))]
    [FormulaOf("playerLv", "teamLv", "fixOne", Where = nameof(isUseFormula), MustBeAtLeastOne = true)]
    public string? base_hpMax;
    public string? base_critRate;
    public string? base_dodge;
    public string? base_critImmunity;
    public string? base_hit;
    public string? base_reversion;
    public string? base_def;
    /// <summary>The percentage of its maximum health that the monster regains at each recovery.</summary>
    public float awayRecover;
    /// <summary>The time in seconds between two recoveries. The monster only recovers outside fights.</summary>
    public float awayRecoverInterval;
    public int monsterCamp = -1;

    /// <summary>True if the monster wanders around its spawn point outside fights. Otherwise it stays there.</summary>
    public bool grazes;

    /// <summary>
    /// The distance in metres at which the monster circles its opponent between two attacks. 0 if it stands still.
    /// </summary>
    public float circles;

    /// <summary>True if the monster steals some of the items that other monsters drop.</summary>
    public bool steals;

    /// <summary>
    /// The items that the monster can drop. It drops the first one that the player can wear and doesn't have yet, or
    /// else the last one.
    /// </summary>
    [RowOf(ResourceDefine.GoodsCfg)]
    public int[]? drops;
}

public static class MonsterType
{
    public const int NORMAL = 1;
    [Given] public const int POWER = 2;
    public const int BOSS = 3;
    public const int SPECIAL = 4;
}
