using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// One feature. Each of its entries has an occasion and an effect; they share the cooldown and the charge, which stand
/// in the first.
/// </summary>
public sealed class FeatureList
{
    internal const double MILLISECOND = 0.001;

    private readonly FightData mSelfData;
    private readonly FeatureInfoConfig mShared;
    private readonly FeatureInfo[] mListInfo;
    /// <summary>The first time it needn't wait.</summary>
    private double mCDLastTime = double.NegativeInfinity;
    private double mChargeLastTime;
    private int mCurPower;

    public FeatureList(FightData selfData, List<FeatureInfoConfig> entries, bool isCosPlay)
    {
        mSelfData = selfData;
        mShared = entries[0];
        mChargeLastTime = selfData.scene.now;
        mListInfo = [.. entries.Select(entry => new FeatureInfo(selfData, entry))];
        this.isCosPlay = isCosPlay;
    }

    /// <summary>It belongs to the transformed fighter.</summary>
    public bool isCosPlay { get; }

    /// <summary>Only the first entry for the occasion counts.</summary>
    public void Trigger(FeaTriggerType type, FightData? target, List<FightData>? targets)
    {
        foreach (FeatureInfo info in mListInfo)
        {
            if (info.triggerType != type)
                continue;
            Fire(info, target, targets);
            return;
        }
    }

    public void Charge(ChargeType type)
    {
        if (mShared.chargeOccasion == type)
            mCurPower = Math.Min(mCurPower + mShared.perCharge, mShared.maxChargeNum);
    }

    public void Loop()
    {
        if (mShared.chargeOccasion == ChargeType.TIME_UP && IsPast(mChargeLastTime, mShared.chargeInterval))
        {
            mChargeLastTime = mSelfData.scene.now;
            Charge(ChargeType.TIME_UP);
        }
        foreach (FeatureInfo info in mListInfo)
        {
            if (info.TimeTrigger())
                Fire(info, mSelfData, null);
        }
    }

    private void Fire(FeatureInfo info, FightData? target, List<FightData>? targets)
    {
        if (!mSelfData.IsSingleMode() || mShared.isFightCheck == 1 && !mSelfData.IsFightState())
            return;
        bool isCharged = mShared.chargeOccasion == ChargeType.NONE || mCurPower >= mShared.maxChargeNum;
        if (!isCharged || !IsPast(mCDLastTime, mShared.cd) || !info.Trigger(target, targets))
            return;
        mCDLastTime = mSelfData.scene.now;
        mCurPower = 0;
    }

    private bool IsPast(double start, int milliseconds) => mSelfData.scene.now - start >= milliseconds * MILLISECOND;
}
