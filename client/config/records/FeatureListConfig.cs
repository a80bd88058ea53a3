namespace Kestrun.Config;

/// <summary>
/// A feature, which is a passive ability of a fighter. The rows say what charges the feature, what triggers it, and
/// which effects it has.
/// </summary>
public sealed class FeatureListConfig : KxListConfig<FeatureInfoConfig>
{
    public readonly List<FeatureInfoConfig> effects = [];

    protected override void AddRow(FeatureInfoConfig row) => effects.Add(row);
}

[Given]
public sealed class FeatureInfoConfig
{
    public int id;
    // The columns from chargeOccasion to cd apply to the whole feature, and are only read from its first row.

    /// <summary>The event that charges the feature. With <see cref="ChargeType.NONE"/> it needs no charge.</summary>
    public ChargeType chargeOccasion;
    /// <summary>1 if the feature only starts during fights.</summary>
    public int isFightCheck;
    /// <summary>The time in milliseconds between two charges, for <see cref="ChargeType.TIME_UP"/>.</summary>
    public int chargeInterval;
    /// <summary>The amount that each event adds to the charge.</summary>
    public int perCharge;
    /// <summary>The full charge, which the feature needs to start.</summary>
    public int maxChargeNum;
    /// <summary>The cooldown in milliseconds.</summary>
    public int cd;
    public int timing;
    public FeaTriggerType triggerOccasion;
    public int triggerValue;
    /// <summary>The chance in ten-thousandths that the row has an effect.</summary>
    public int executeChance;
    [RowOf(ResourceDefine.FeatureJudgeCfg)]
    public int judgeId;
    /// <summary>The effect if all conditions of <see cref="judgeId"/> are met, or if there are none.</summary>
    [RowOf(ResourceDefine.FeatureEffectCfg)]
    public int trueEffect;
    /// <summary>The effect if a condition of <see cref="judgeId"/> isn't met.</summary>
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
/// The event that triggers a feature. "Self" is the fighter that has the feature, and "target" is its opponent. The
/// members without a comment never trigger a feature.
/// </summary>
public enum FeaTriggerType
{
    /// <summary>The fighter gets the feature. This event happens only once.</summary>
    CREATE = 0,
    /// <summary>The fighter has killed an entity.</summary>
    TARGET_DEAD = 1,
    TARGET_HURT = 2,
    TARGET_CRIT = 3,
    SELF_CRIT = 4,
    SELF_HURT = 5,
    /// <summary>The fighter has been killed.</summary>
    SELF_DEAD = 6,
    /// <summary>Another "triggerValue" milliseconds have passed.</summary>
    TIME_UP = 7,
    /// <summary>The fighter starts a skill.</summary>
    USE_SKILL = 8,
    /// <summary>The fighter's attack has found its targets.</summary>
    CHECK_BOX = 9,
    /// <summary>
    /// The fighter is about to start a skill. This event comes immediately before <see cref="USE_SKILL"/>.
    /// </summary>
    BEFORE_USE_SKILL = 10,
    SELF_DODGE = 11,
    TARGET_DODGE = 12,
    SELF_ROUT = 13,
    TARGET_ROUT = 14,
    SELF_BLOCK = 15,
    TARGET_BLOCK = 16,
    /// <summary>The fighter's pet has hit an entity.</summary>
    PET_HURT = 17,
}
