using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Puts the fighter into a state, such as stunned, hidden or rooted. If several buffs cause the same state, it lasts
/// until the last of them ends.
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
        // Another buff may still cause the same state.
        if (buffs.IsHaveEffect(effectType))
            return;
        switch (effectType)
        {
            case BuffEffectType.Hide:
                mSelfData.UpdateHideState();
                break;
            case BuffEffectType.LockMove:
                AllowSprintUnlessForbidden();
                (mSelfData as HeroData)?.ResumeWalk();
                break;
            case BuffEffectType.ForbidSprint:
                AllowSprintUnlessForbidden();
                break;
        }
    }

    /// <summary>Allows the fighter to roll again, unless another buff still roots it or forbids rolls.</summary>
    private void AllowSprintUnlessForbidden()
    {
        BuffData buffs = mSelfData.buffData;
        if (!buffs.IsHaveEffect(BuffEffectType.LockMove) && !buffs.IsHaveEffect(BuffEffectType.ForbidSprint))
            mSelfData.coreProp.SetProp(PropDefine.isFobidSprint, false);
    }
}
