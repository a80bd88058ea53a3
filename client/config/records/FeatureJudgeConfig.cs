namespace Kestrun.Config;

/// <summary>
/// The conditions of a feature, which is a passive ability of a fighter. They decide which of its two effects the
/// feature has.
/// </summary>
public sealed class FeatureJudgeConfig : KxListConfig<FeatureJudgeOneConfig>
{
    public readonly List<FeatureJudgeOneConfig> judges = [];

    protected override void AddRow(FeatureJudgeOneConfig row) => judges.Add(row);
}

[Given]
public sealed class FeatureJudgeOneConfig
{
    public int judgeId;
    public FeaJudgeType judgeMethod;
    public EffectTargetType judgeTarget;
    [RowOf(ResourceDefine.BuffCfg, Where = nameof(judgeMethod), Is = FeaJudgeType.HAVE_BUFF)]
    [RowOf(ResourceDefine.ExpreCfg, Where = nameof(judgeMethod), Is = FeaJudgeType.SKILL)]
    [RowOf(ResourceDefine.PropsType, Where = nameof(judgeMethod), Is = FeaJudgeType.PROP_BIGGER)]
    [RowOf(ResourceDefine.PropsType, Where = nameof(judgeMethod), Is = FeaJudgeType.PROP_COMPARE)]
    public string? parameter1;
    [FormulaOf(Where = nameof(judgeMethod), Is = FeaJudgeType.PROP_COMPARE)]
    public string? parameter2;
    public string? parameter3;
}

/// <summary>
/// A condition that a feature checks. Below, the owner is the fighter that has the feature, and the target is the
/// entity that the column "judgeTarget" selects.
/// </summary>
public enum FeaJudgeType
{
    NONE = 0,
    /// <summary>
    /// The target has the buff "parameter1". If "parameter2" is given, the buff must have exactly that layer.
    /// </summary>
    HAVE_BUFF = 1,
    /// <summary>The target has a buff of the type "parameter1".</summary>
    HAVE_BUFF_TYPES = 2,
    /// <summary>The owner has at least as much of the property "parameter1" as the target.</summary>
    PROP_BIGGER = 3,
    /// <summary>
    /// The owner has at least as much of the property "parameter1" as the formula "parameter2" returns.
    /// </summary>
    PROP_COMPARE = 4,
    /// <summary>The owner uses the skill "parameter1".</summary>
    SKILL = 5,
    /// <summary>The owner uses a skill of the type "parameter1".</summary>
    USE_TYPE_SKILL = 6,
    /// <summary>There are more than "parameter1" targets within "parameter2" metres.</summary>
    COUNT_TARGET = 7,
    /// <summary>This condition is never met.</summary>
    IS_LOVER_IN_TEAM = 8,
}
