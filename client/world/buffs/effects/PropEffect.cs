using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Changes a property by a formula. A loss of health is handled like a hit, and a gain like healing, unless the server
/// computes the health.
/// </summary>
public sealed class PropEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    private readonly BuffArithParser mParser =
        new(selfData.mCurProp, config.effectType == BuffEffectType.PropChangeRevert);

    /// <summary>
    /// True if the effect waits for current properties from the server. Then it is executed only once, even if several
    /// heartbeats have passed, because the server's values already include the earlier ones.
    /// </summary>
    private bool mIsDelayed;

    public override void Excute()
    {
        base.Excute();
        if (mSelfData.mCurProp.IsNeedReq())
        {
            // The properties are outdated. DelayExcute is called as soon as the server has sent current ones.
            mIsDelayed = true;
            mSelfData.mCurProp.AddBuffCalc();
        }
        else
            CalcProp();
    }

    public override void DelayExcute()
    {
        if (!mIsDelayed)
            return;
        mIsDelayed = false;
        CalcProp();
    }

    public override void Destroy() => mParser.Restore();

    private void CalcProp()
    {
        PropData props = mSelfData.mCurProp;
        mParser.SwitchProps(props);
        // This evaluates the formula and sets the parser's key and value, but doesn't change the property yet.
        mParser.Parse(effectValue);
        if (mParser.key != PropDefine.hp || mSelfData.isComputedByServer)
            mParser.ApplyResult();
        else if (mParser.value < 0)
            ApplyDamage((int)-mParser.value);
        else if (mParser.value > 0 && !mSelfData.isDead)
        {
            float restored = props.AddVar(PropDefine.hp, mParser.value);
            ReportHealing(restored);
        }
    }

    private void ApplyDamage(int hurt)
    {
        mParser.RecordChange(-hurt);
        long hitter = mSelfData.IsSingleMode() ? mSelfData.buffData.GetLastEnemy() : belongID;
        mSelfData.coreData.behitBox.Damage(hitter, hurt, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0,
            isShake: false, hitBox: null, hitterType: EntityType.None, isHitterHide: false, isShowEffect: false);
    }

    private void ReportHealing(float restored)
    {
        if (restored <= 0)
            return;
        mParser.RecordChange(restored);
        mSelfData.featureData.Charge(ChargeType.SELF_CURE);
        mSelfData.damage.Trigger(DamageType.CURE, mSelfData.id, (int)restored, isShake: false);
    }
}
