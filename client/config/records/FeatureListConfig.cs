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

public enum FeaTriggerType
{
    CREATE = 0,
    TARGET_DEAD = 1,
    TARGET_HURT = 2,
    TARGET_CRIT = 3,
    SELF_CRIT = 4,
    SELF_HURT = 5,
    SELF_DEAD = 6,
    TIME_UP = 7,
    USE_SKILL = 8,
    CHECK_BOX = 9,
    BEFORE_USE_SKILL = 10,
    SELF_DODGE = 11,
    TARGET_DODGE = 12,
    SELF_ROUT = 13,
    TARGET_ROUT = 14,
    SELF_BLOCK = 15,
    TARGET_BLOCK = 16,
    PET_HURT = 17,
}
