using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Puts its fighter into a state: stunned, hidden, rooted to the spot and so on. Several buffs may hold the same one;
/// it ends with the last.
/// </summary>
public sealed class TagBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    public override void Excute()
    {
        base.Excute();
        switch (effectType)
        {
            case BuffEffectType.Stun or BuffEffectType.Frozen:
                mSelfData.coreProp.SetProp(PropDefine.rideId, 0);
                mSelfData.skillHandler.StopAttack();
                break;
            case BuffEffectType.LockMove:
                mSelfData.coreProp.SetProp(PropDefine.isFobidSprint, true);
                mSelfData.moveHandler.StopMove();
                break;
            case BuffEffectType.ForbidSprint:
                mSelfData.coreProp.SetProp(PropDefine.isFobidSprint, true);
                break;
        }
        mSelfData.buffData.AddState(effectType);
        if (effectType == BuffEffectType.Hide)
            mSelfData.UpdateHideState();
    }

    public override void Destroy()
    {
        BuffData buffs = mSelfData.buffData;
        buffs.RemoveState(effectType);
        if (buffs.IsHaveEffect(effectType))
            return;
        switch (effectType)
        {
            case BuffEffectType.Hide:
                mSelfData.UpdateHideState();
                break;
            case BuffEffectType.LockMove:
                AllowSprint();
                (mSelfData as HeroData)?.WalkOn();
                break;
            case BuffEffectType.ForbidSprint:
                AllowSprint();
                break;
        }
    }

    /// <summary>Both kinds forbid it.</summary>
    private void AllowSprint()
    {
        BuffData buffs = mSelfData.buffData;
        if (!buffs.IsHaveEffect(BuffEffectType.LockMove) && !buffs.IsHaveEffect(BuffEffectType.ForbidSprint))
            mSelfData.coreProp.SetProp(PropDefine.isFobidSprint, false);
    }
}
