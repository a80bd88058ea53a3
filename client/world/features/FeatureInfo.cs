using System.Globalization;
using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>One entry of a feature: the event that starts it, its chance, its conditions and its effects.</summary>
public sealed class FeatureInfo(FightData selfData, FeatureInfoConfig config)
{
    /// <summary>The chance of an entry that always succeeds. Chances are in ten-thousandths.</summary>
    private const int FULL_CHANCE = 10000;

    private readonly FeatureEffect? mTrueEffect = CreateEffect(selfData, config.trueEffect);
    private readonly FeatureEffect? mFalseEffect = CreateEffect(selfData, config.falseEffect);
    private readonly FeatureJudgeConfig? mJudgeConfig =
        selfData.scene.GetRow<FeatureJudgeConfig>(ResourceDefine.FeatureJudgeCfg, config.judgeId);

    private readonly PropParser mPropParser = new();
    private double mPreTimeSpan;

    public FeaTriggerType triggerType => config.triggerOccasion;

    /// <summary>
    /// Returns true each time the entry's interval has passed. Entries that react to other events return false.
    /// </summary>
    public bool TimeTrigger()
    {
        if (triggerType != FeaTriggerType.TIME_UP)
            return false;
        double interval = config.triggerValue * FeatureList.MILLISECOND;
        if (selfData.scene.now - mPreTimeSpan <= interval)
            return false;
        mPreTimeSpan = selfData.scene.now;
        return true;
    }

    /// <summary>Starts the entry if its chance succeeds. The conditions decide which of its two effects is applied.</summary>
    /// <returns>False if the entry had no effect.</returns>
    public bool Trigger(FightData? target, List<FightData>? targets)
    {
        if (config.executeChance != FULL_CHANCE)
        {
            int random = selfData.scene.GetRandom(FULL_CHANCE);
            if (config.executeChance < random)
                return false;
        }
        FeatureEffect? effect = OnJudge(target) ? mTrueEffect : mFalseEffect;
        return effect is not null && effect.Trigger(target, targets);
    }

    private static FeatureEffect? CreateEffect(FightData selfData, int effectId)
    {
        var row = selfData.scene.GetRow<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg, effectId);
        return row is null ? null : new FeatureEffect(selfData, row);
    }

    /// <summary>Returns whether all conditions are met. Without any conditions, this is true.</summary>
    private bool OnJudge(FightData? target)
    {
        foreach (FeatureJudgeOneConfig judge in mJudgeConfig?.judges ?? [])
        {
            if (judge.judgeMethod != FeaJudgeType.NONE && !IsConditionMet(judge, target))
                return false;
        }
        return true;
    }

    private bool IsConditionMet(FeatureJudgeOneConfig judge, FightData? target)
    {
        if (judge.judgeMethod == FeaJudgeType.COUNT_TARGET)
            return target is not null && HasEnoughTargetsNearby(judge, FindJudgeTargets(judge, target), target.coreData.position);
        FightData? judged = judge.judgeTarget switch
        {
            // These two cases are checked very often, so they don't create a list of targets.
            EffectTargetType.SELF => selfData,
            EffectTargetType.TARGET => target,
            // The condition isn't met if there is no fighter or more than one.
            _ => FindJudgeTargets(judge, target) is [var fighter] ? fighter : null,
        };
        return judged is not null && IsConditionMetBy(judge, judged);
    }

    private List<FightData> FindJudgeTargets(FeatureJudgeOneConfig judge, FightData? target) =>
        FeatureData.GetTargets(judge.judgeTarget, selfData, target, radius: 0, targets: null);

    /// <summary>
    /// Returns whether more than a certain number of fighters are near the center. The condition defines the number and the
    /// distance in metres.
    /// </summary>
    private static bool HasEnoughTargetsNearby(FeatureJudgeOneConfig judge, List<FightData> judged, Vector3 center)
    {
        if (!TryParse(judge.parameter1, out int limit) || !TryParse(judge.parameter2, out int radius))
            return false;
        int count = judged.Count(fighter => Vector3.Distance(fighter.coreData.position, center) <= radius);
        return count > limit;
    }

    private bool IsConditionMetBy(FeatureJudgeOneConfig judge, FightData judged)
    {
        string? parameter = judge.parameter1;
        switch (judge.judgeMethod)
        {
            case FeaJudgeType.HAVE_BUFF:
                return HasBuff(judge, judged);
            case FeaJudgeType.HAVE_BUFF_TYPES:
                return TryParse(parameter, out int buffType) && judged.buffData.IsHaveBuffType(buffType);
            case FeaJudgeType.PROP_BIGGER:
                // Despite its name, the condition is also met by equal values.
                return GetProp(selfData, parameter) >= GetProp(judged, parameter);
            case FeaJudgeType.PROP_COMPARE:
                // parameter2 is a formula, which contains names of properties. The parser takes their values from propData.
                mPropParser.propData = selfData.mCurProp;
                return GetProp(selfData, parameter) >= mPropParser.Parse(judge.parameter2);
            case FeaJudgeType.SKILL:
                return TryParse(parameter, out int skillId) && selfData.aoiSkillData.skillID == skillId;
            case FeaJudgeType.USE_TYPE_SKILL:
                return TryParse(parameter, out int skillType) && selfData.aoiSkillData.skillType == skillType;
            default:
                return false;
        }
    }

    /// <summary>Returns whether a fighter has the buff of a condition, which may also require a layer of the buff.</summary>
    private static bool HasBuff(FeatureJudgeOneConfig judge, FightData judged)
    {
        if (!TryParse(judge.parameter1, out int buffId))
            return false;
        int layer = 0;
        if (!string.IsNullOrEmpty(judge.parameter2) && !TryParse(judge.parameter2, out layer))
            return false;
        return judged.buffData.IsHaveBuff(buffId, layer);
    }

    private static float GetProp(FightData fighter, string? property) =>
        fighter.mCurProp.GetFloatProp(property ?? "", withVariation: true);

    private static bool TryParse(string? text, out int number) =>
        int.TryParse(text, CultureInfo.InvariantCulture, out number);
}
