using System.Globalization;
using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>One entry of a feature: on which occasion, with what luck and on what terms it does what.</summary>
public sealed class FeatureInfo(FightData selfData, FeatureInfoConfig config)
{
    /// <summary>What always succeeds isn't drawn for.</summary>
    private const int CERTAIN = 10000;

    private readonly FeatureEffect? mTrueEffect = FindEffect(selfData, config.trueEffect);
    private readonly FeatureEffect? mFalseEffect = FindEffect(selfData, config.falseEffect);
    private readonly FeatureJudgeConfig? mJudgeConfig =
        selfData.scene.GetRow<FeatureJudgeConfig>(ResourceDefine.FeatureJudgeCfg, config.judgeId);

    private readonly PropParser mPropParser = new();
    private double mPreTimeSpan;

    public FeaTriggerType triggerType => config.triggerOccasion;

    /// <summary>True each time that the entry's own interval has passed, if it has one.</summary>
    public bool TimeTrigger()
    {
        double interval = config.triggerValue * FeatureList.MILLISECOND;
        if (triggerType != FeaTriggerType.TIME_UP || selfData.scene.now - mPreTimeSpan <= interval)
            return false;
        mPreTimeSpan = selfData.scene.now;
        return true;
    }

    /// <returns>False when it has done nothing.</returns>
    public bool Trigger(FightData? target, List<FightData>? targets)
    {
        if (config.executeChance != CERTAIN && config.executeChance < selfData.scene.Draw(CERTAIN))
            return false;
        FeatureEffect? effect = OnJudge(target) ? mTrueEffect : mFalseEffect;
        return effect is not null && effect.Trigger(target, targets);
    }

    private static FeatureEffect? FindEffect(FightData selfData, int effectId) =>
        selfData.scene.GetRow<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg, effectId) is { } row
            ? new FeatureEffect(selfData, row)
            : null;

    /// <summary>Every condition has to hold; without any it is true.</summary>
    private bool OnJudge(FightData? target)
    {
        foreach (FeatureJudgeOneConfig judge in mJudgeConfig?.judges ?? [])
        {
            if (judge.judgeMethod != FeaJudgeType.NONE && !IsPassed(judge, target))
                return false;
        }
        return true;
    }

    private bool IsPassed(FeatureJudgeOneConfig judge, FightData? target)
    {
        if (judge.judgeMethod == FeaJudgeType.COUNT_TARGET)
            return target is not null && IsCrowd(judge, FindJudged(judge, target), target.coreData.position);
        FightData? judged = judge.judgeTarget switch
        {
            // Asked all the time, so without a list.
            EffectTargetType.SELF => selfData,
            EffectTargetType.TARGET => target,
            _ => FindJudged(judge, target) is [var one] ? one : null,
        };
        return judged is not null && Holds(judge, judged);
    }

    private List<FightData> FindJudged(FeatureJudgeOneConfig judge, FightData? target) =>
        FeatureData.GetTargets(judge.judgeTarget, selfData, target, 0, null);

    private static bool IsCrowd(FeatureJudgeOneConfig judge, List<FightData> judged, Vector3 center) =>
        IsNumber(judge.parameter1, out int count) && IsNumber(judge.parameter2, out int radius) &&
        judged.Count(one => Vector3.Distance(one.coreData.position, center) <= radius) > count;

    private bool Holds(FeatureJudgeOneConfig judge, FightData judged)
    {
        string? parameter = judge.parameter1;
        switch (judge.judgeMethod)
        {
            case FeaJudgeType.HAVE_BUFF:
                int layer = 0;
                return IsNumber(parameter, out int buffId) &&
                    (string.IsNullOrEmpty(judge.parameter2) || IsNumber(judge.parameter2, out layer)) &&
                    judged.buffData.IsHaveBuff(buffId, layer);
            case FeaJudgeType.HAVE_BUFF_TYPES:
                return IsNumber(parameter, out int buffType) && judged.buffData.IsHaveBuffType(buffType);
            case FeaJudgeType.PROP_BIGGER:
                return GetProp(selfData, parameter) >= GetProp(judged, parameter);
            case FeaJudgeType.PROP_COMPARE:
                mPropParser.propData = selfData.mCurProp;
                return GetProp(selfData, parameter) >= mPropParser.Parse(judge.parameter2);
            case FeaJudgeType.SKILL:
                return IsNumber(parameter, out int skillId) && selfData.aoiSkillData.skillID == skillId;
            case FeaJudgeType.USE_TYPE_SKILL:
                return IsNumber(parameter, out int skillType) && selfData.aoiSkillData.skillType == skillType;
            default:
                return false;
        }
    }

    private static float GetProp(FightData fighter, string? property) =>
        fighter.mCurProp.GetFloatProp(property ?? "", true);

    private static bool IsNumber(string? text, out int number) =>
        int.TryParse(text, CultureInfo.InvariantCulture, out number);
}
