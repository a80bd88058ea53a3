using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Changes a property by a formula. Where the client simulates the fighter, a change of his life is a blow or a cure
/// that everybody sees.
/// </summary>
public sealed class PropEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    private readonly BuffArithParser mParser =
        new(selfData.mCurProp, config.effectType == BuffEffectType.PropChangeRevert);

    /// <summary>There were no fresh figures. When these come they hold all earlier heartbeats.</summary>
    private bool mIsDelayed;

    public override void Excute()
    {
        base.Excute();
        if (mSelfData.mCurProp.IsNeedReq())
        {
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
        PropData figures = mSelfData.mCurProp;
        mParser.SetProps(figures);
        mParser.Parse(effectValue);
        if (mParser.key != PropDefine.hp || mSelfData.isLed)
            mParser.Apply();
        else if (mParser.value < 0)
            Hurt((int)-mParser.value);
        else if (mParser.value > 0 && !mSelfData.isDead)
            Cure(figures.AddVar(PropDefine.hp, mParser.value));
    }

    private void Hurt(int hurt)
    {
        mParser.Keep(-hurt);
        long hitter = mSelfData.IsSingleMode() ? mSelfData.buffData.GetLastEnemy() : belongID;
        mSelfData.coreData.behitBox.Damage(hitter, hurt, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0,
            isShake: false, hitBox: null, hitterType: EntityType.None, isHitterHide: false, isShowEffect: false);
    }

    private void Cure(float cured)
    {
        if (cured <= 0)
            return;
        mParser.Keep(cured);
        mSelfData.featureData.Charge(ChargeType.SELF_CURE);
        mSelfData.damage.Trigger(DamageType.CURE, mSelfData.id, (int)cured, false);
    }
}
