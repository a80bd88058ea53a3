namespace Kestrun.Config;

/// <summary>A kind of monster. The base_ texts are formulas over its level.</summary>
public sealed class MonsterConfig : EntityConfig
{
    /// <summary>One of <see cref="MonsterType"/>.</summary>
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
    public int showProbability;
    public bool isUseAppearMotion;
    public bool isUseFormula;
    public int fixDamage;
    [RowOf(ResourceDefine.EffectCfg)]
    public int appearEffectID;
    public float dieFlyRate;
    public int monsterLevel;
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
    [FormulaOf("playerLv", "teamLv", "fixOne", Where = nameof(isUseFormula), IsPositive = true)]
    public string? base_hpMax;
    public string? base_critRate;
    public string? base_dodge;
    public string? base_critImmunity;
    public string? base_hit;
    public string? base_reversion;
    public string? base_def;
    public float awayRecover;
    public float awayRecoverInterval;
    public int monsterCamp = -1;

    /// <summary>It strolls about its home in peace, and otherwise stays there.</summary>
    public bool grazes;

    /// <summary>Metres from its foe at which it goes round him between two blows; 0 to stand still.</summary>
    public float circles;

    /// <summary>It takes some of what other beasts leave behind.</summary>
    public bool steals;

    /// <summary>What it leaves behind: the first that a hero can wear and never has, and needn't only fetch; or else the last.</summary>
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
