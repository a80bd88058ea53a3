namespace Kestrun.Config;

/// <summary>The conditions that decide between a feature's two effects.</summary>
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
/// What is asked about him whom "judgeTarget" names. 1 and 2 stand for the columns "parameter1" and "parameter2".
/// </summary>
public enum FeaJudgeType
{
    NONE = 0,
    /// <summary>Has he the buff 1, in the layer 2 if that is given?</summary>
    HAVE_BUFF = 1,
    /// <summary>Has he a buff of the type 1?</summary>
    HAVE_BUFF_TYPES = 2,
    /// <summary>Has the feature's owner at least as much of the property 1 as he?</summary>
    PROP_BIGGER = 3,
    /// <summary>Has the owner at least as much of the property 1 as the formula 2 says?</summary>
    PROP_COMPARE = 4,
    /// <summary>Does the owner use the skill 1?</summary>
    SKILL = 5,
    /// <summary>Does the owner use a skill of the type 1?</summary>
    USE_TYPE_SKILL = 6,
    /// <summary>Are there more of them than 1 says, within so many metres as 2 does?</summary>
    COUNT_TARGET = 7,
    /// <summary>Never so.</summary>
    IS_LOVER_IN_TEAM = 8,
}
