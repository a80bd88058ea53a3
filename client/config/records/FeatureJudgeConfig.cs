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
    public string? parameter1;
    public string? parameter2;
    public string? parameter3;
}

public enum FeaJudgeType
{
    NONE = 0,
    HAVE_BUFF = 1,
    HAVE_BUFF_TYPES = 2,
    PROP_BIGGER = 3,
    PROP_COMPARE = 4,
    SKILL = 5,
    USE_TYPE_SKILL = 6,
    COUNT_TARGET = 7,
    IS_LOVER_IN_TEAM = 8,
}
