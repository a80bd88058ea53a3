namespace Kestrun.Config;

/// <summary>A passive feature: what charges it, what sets it off, and what it then does.</summary>
public sealed class FeatureListConfig : KxListConfig<FeatureInfoConfig>
{
    public readonly List<FeatureInfoConfig> effects = [];

    protected override void AddRow(FeatureInfoConfig row) => effects.Add(row);
}

[Given]
public sealed class FeatureInfoConfig
{
    public int id;
    public ChargeType chargeOccasion;
    public int isFightCheck;
    public int chargeInterval;
    public int perCharge;
    public int maxChargeNum;
    public int cd;
    public int timing;
    public FeaTriggerType triggerOccasion;
    public int triggerValue;
    public int executeChance;
    [RowOf(ResourceDefine.FeatureJudgeCfg)]
    public int judgeId;
    [RowOf(ResourceDefine.FeatureEffectCfg)]
    public int trueEffect;
    [RowOf(ResourceDefine.FeatureEffectCfg)]
    public int falseEffect;
}

public enum ChargeType
{
    NONE = 0,
    TIME_UP = 1,
    SELF_HURT = 2,
    SELF_CURE = 3,
    TARGET_HURT = 4,
}

/// <summary>
/// When a feature acts. "Self" is the fighter who has it, "target" his opponent. The occasions without a note never come.
/// </summary>
public enum FeaTriggerType
{
    /// <summary>Once, when he gets the feature.</summary>
    CREATE = 0,
    /// <summary>He has killed somebody.</summary>
    TARGET_DEAD = 1,
    TARGET_HURT = 2,
    TARGET_CRIT = 3,
    SELF_CRIT = 4,
    SELF_HURT = 5,
    /// <summary>Somebody has killed him.</summary>
    SELF_DEAD = 6,
    /// <summary>Again and again, after the milliseconds of "triggerValue".</summary>
    TIME_UP = 7,
    /// <summary>A skill of his begins.</summary>
    USE_SKILL = 8,
    /// <summary>His blow has found whom it meets.</summary>
    CHECK_BOX = 9,
    /// <summary>Right before <see cref="USE_SKILL"/>.</summary>
    BEFORE_USE_SKILL = 10,
    SELF_DODGE = 11,
    TARGET_DODGE = 12,
    SELF_ROUT = 13,
    TARGET_ROUT = 14,
    SELF_BLOCK = 15,
    TARGET_BLOCK = 16,
    /// <summary>His pet has struck somebody.</summary>
    PET_HURT = 17,
}
