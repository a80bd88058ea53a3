using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// What a fighter does by himself on certain occasions, by the same rows as where a client simulates him. It gives buffs
/// and takes them away; of all that rows can say, here is what those of the valley do.
/// </summary>
internal sealed class FeatureBook(Fighter owner, IEnumerable<int> ids)
{
    private const int CERTAIN = 10000;
    private const double MILLISECOND = 0.001;

    private readonly Feature[] mFeatures = [.. ids.Distinct().Select(id =>
        new Feature(Tables.Find<FeatureListConfig>(ResourceDefine.FeatureCfg, id)!.effects[0]))];
    private readonly Figures mFigures = new(owner);
    private int mSkill;

    public void UseSkill(Skill skill)
    {
        mSkill = skill.Id;
        Trigger(FeaTriggerType.USE_SKILL);
    }

    /// <summary>Something happens, perhaps to others.</summary>
    public void Trigger(FeaTriggerType occasion, params Fighter[] targets)
    {
        double now = owner.World.Schedule.Now;
        foreach (Feature feature in mFeatures)
        {
            FeatureInfoConfig row = feature.Row;
            if (row.triggerOccasion != occasion || now < feature.Rested || row.isFightCheck == 1 && !owner.IsFighting ||
                row.executeChance != CERTAIN && row.executeChance < owner.World.Random.Next(CERTAIN))
                continue;
            if (Apply(Holds(row.judgeId) ? row.trueEffect : row.falseEffect, targets))
                feature.Rested = now + row.cd * MILLISECOND;
        }
    }

    private bool Holds(int judge) => Tables.Find<FeatureJudgeConfig>(ResourceDefine.FeatureJudgeCfg, judge)?.judges
        .TrueForAll(term => term.judgeMethod switch
        {
            FeaJudgeType.HAVE_BUFF => owner.Buffs.Has(ToInt(term.parameter1)),
            FeaJudgeType.SKILL => mSkill == ToInt(term.parameter1),
            FeaJudgeType.PROP_COMPARE => owner.GetFigure(term.parameter1!) >= mFigures.Parse(term.parameter2),
            _ => false,
        }) ?? true;

    /// <returns>False when there was nobody to do it to.</returns>
    private bool Apply(int effect, Fighter[] targets)
    {
        if (Tables.Find<FeatureEffectConfig>(ResourceDefine.FeatureEffectCfg, effect) is not { } row)
            return false;
        Fighter[] meant = row.effectTarget == EffectTargetType.SELF ? [owner] : targets;
        foreach (Fighter target in meant)
        {
            if (row.type == FeaEffectType.ADD_BUFF)
                target.Buffs.Give(ToInt(row.value), owner);
            else if (row.type == FeaEffectType.REMOVE_BUFF)
                target.Buffs.Take(ToInt(row.value));
        }
        return meant.Length > 0;
    }

    private static int ToInt(string? number) => int.Parse(number!, CultureInfo.InvariantCulture);

    private sealed class Feature(FeatureInfoConfig row)
    {
        public readonly FeatureInfoConfig Row = row;
        /// <summary>When it can happen again.</summary>
        public double Rested;
    }
}
