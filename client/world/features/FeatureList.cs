using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// A feature with its entries. Each entry has its own event and effects. The whole feature shares one cooldown and one
/// charge, which must be full before the feature can start. Both are defined in the first entry.
/// </summary>
public sealed class FeatureList
{
    internal const double MILLISECOND = 0.001;

    private readonly FightData mSelfData;
    private readonly FeatureInfoConfig mSharedConfig;
    private readonly FeatureInfo[] mListInfo;
    /// <summary>
    /// The time at which the feature last started. Its first value is so long ago that the feature can start at once.
    /// </summary>
    private double mCDLastTime = double.NegativeInfinity;
    private double mChargeLastTime;
    private int mCurPower;

    public FeatureList(FightData selfData, List<FeatureInfoConfig> entries, bool isCosPlay)
    {
        mSelfData = selfData;
        mSharedConfig = entries[0];
        mChargeLastTime = selfData.scene.now;
        mListInfo = [.. entries.Select(entry => new FeatureInfo(selfData, entry))];
        this.isCosPlay = isCosPlay;
    }

    /// <summary>True if the feature belongs to a transformation.</summary>
    public bool isCosPlay { get; }

    /// <summary>Starts the first entry that reacts to the event.</summary>
    public void Trigger(FeaTriggerType type, FightData? target, List<FightData>? targets)
    {
        foreach (FeatureInfo info in mListInfo)
        {
            if (info.triggerType != type)
                continue;
            TriggerIfReady(info, target, targets);
            // Further entries for the same event are ignored.
            return;
        }
    }

    public void Charge(ChargeType type)
    {
        if (mSharedConfig.chargeOccasion == type)
            mCurPower = Math.Min(mCurPower + mSharedConfig.perCharge, mSharedConfig.maxChargeNum);
    }

    public void Loop()
    {
        bool isChargedByTime = mSharedConfig.chargeOccasion == ChargeType.TIME_UP;
        if (isChargedByTime && HasElapsed(mChargeLastTime, mSharedConfig.chargeInterval))
        {
            mChargeLastTime = mSelfData.scene.now;
            Charge(ChargeType.TIME_UP);
        }
        foreach (FeatureInfo info in mListInfo)
        {
            bool isDue = info.TimeTrigger();
            if (isDue)
                TriggerIfReady(info, target: mSelfData, targets: null);
        }
    }

    /// <summary>Starts an entry if the feature can start now. If it has an effect, the cooldown and the charge start again.</summary>
    private void TriggerIfReady(FeatureInfo info, FightData? target, List<FightData>? targets)
    {
        if (!mSelfData.IsSingleMode())
            return;
        bool isOnlyForFights = mSharedConfig.isFightCheck == 1;
        if (isOnlyForFights && !mSelfData.IsFightState())
            return;
        bool isCharged = mSharedConfig.chargeOccasion == ChargeType.NONE || mCurPower >= mSharedConfig.maxChargeNum;
        if (!isCharged || !HasElapsed(mCDLastTime, mSharedConfig.cd))
            return;

        bool hadEffect = info.Trigger(target, targets);
        if (!hadEffect)
            return;
        mCDLastTime = mSelfData.scene.now;
        mCurPower = 0;
    }

    private bool HasElapsed(double start, int milliseconds) => mSelfData.scene.now - start >= milliseconds * MILLISECOND;
}
