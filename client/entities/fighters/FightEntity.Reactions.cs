using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// What happens to him: blows, buffs, rolls, death. Where the client simulates, a blow brings its damage along; the server
/// tells of that apart, and the blow only shows.
/// </content>
public abstract partial class FightEntity
{
    protected override void OnBehit(KxData data)
    {
        if (data is not BeHitBoxData hit)
            return;
        OnBehitStateHandler(hit);
        OnGotDamage(hit.hitId, hit.hurt, hit.hitBoxConfig);
    }

    /// <summary>Chooses how the fighter shows a blow, if he does.</summary>
    protected virtual void OnBehitStateHandler(BeHitBoxData hit)
    {
        if (mFightData is not { isDead: false } fighter || IsStateOn(State.SPRINT))
            return;
        int reaction = EntityUtil.GetState(hit.targetMotion);
        if (reaction is State.FLOAT or State.FLY && fighter.isFirm)
            return;
        // Players don't throw one another about, and who was hit by nobody in particular doesn't fly either.
        if (!EntityUtil.IsEffectBehit(hit.belongType, entityType))
            reaction = State.RIGIDITY;
        if (reaction is State.RIGIDITY or State.RigiditySlight && IsStateOn(reaction))
        {
            OnStateChange(reaction);
            return;
        }
        int param = reaction switch
        {
            State.RIGIDITY => ParamConst.B_RIGIDITY,
            State.RigiditySlight => ParamConst.B_RIGIDITY_SLIGHT,
            State.FLOAT => ParamConst.B_FLOAT,
            State.FLY when fighter.IsSingleMode() => ParamConst.B_FLY,
            State.STUN => ParamConst.B_STUN,
            _ => 0,
        };
        if (param != 0)
            SetParamValue(param, true);
    }

    protected virtual void OnGotDamage(long hitId, int hurt, HitBoxStruct? hitBox)
    {
        if (mFightData is not { coreData.behitBox: var hit } fighter)
            return;
        if (hurt > 0 && hit.isShowDamage)
            LoseLife(fighter, hurt);
        if (!hit.isAttackerHide && hit.isShowBehitEffect)
            ShowBlow(hitId, hitBox);
        if (!hit.isShowDamage)
            return;
        if (hit.isBlock)
            fighter.damage.Trigger(DamageType.BLOCK, hitId, -1, false);
        fighter.damage.Trigger(GetDamageType(hit), hitId, hurt, hit.isShake);
    }

    /// <summary>Whoever strikes sounds his own blows. Of those that the server tells of, only this one hears.</summary>
    protected void ShowBlow(long hitterId, HitBoxStruct? hitBox)
    {
        mBehit?.HandleEffects(hitterId, hitBox);
        if (mFightData is { coreData.behitBox.isShowDamage: false })
            PlayAudio(GetSound(hitBox));
    }

    /// <summary>The first blow after a transformation costs nothing: the life that counts now has it already.</summary>
    private void LoseLife(FightData fighter, int hurt)
    {
        if (fighter.cosPlayData.aysnHp)
        {
            fighter.cosPlayData.aysnHp = false;
            return;
        }
        PropData props = fighter.propertyData;
        long hp = (props == fighter.changeProp ? mChangedHp : mHp).GetLongValue();
        if (hp > 0)
            props.SetProp(PropDefine.hp, Math.Max(0, hp - hurt));
    }

    /// <summary>What a blow among players owes its strength to comes before all else.</summary>
    private static DamageType GetDamageType(BeHitBoxData hit) => hit switch
    {
        { pvpAttr: >= 1 and <= DamageType.WX_HURT - DamageType.HH_HURT + 1 } => DamageType.HH_HURT + hit.pvpAttr - 1,
        { isRout: true, isCrit: true } => DamageType.ROUT_CRIT,
        { isRout: true } => DamageType.ROUT,
        { isCrit: true } => DamageType.CRIT,
        _ => DamageType.HURT,
    };

    // What he is told to do.

    /// <summary>Between two rocks and in ice he does nothing, and doesn't make up for it later, from wherever he is then.</summary>
    private bool IsBeyondOrders => IsStateOn(State.JUMP) || OnFrozenCheck();

    /// <summary>He lies there, and is only put elsewhere.</summary>
    protected bool IsGone => GetCurState() is State.DIE or State.DISAPPEAR;

    /// <summary>Who flies already is thrown anew.</summary>
    protected override void OnFly(KxData data)
    {
        if (IsBeyondOrders)
            return;
        Vector3 place = mEntityData.flyHandler.pos;
        BeTakenTo(place, position - place);
        if (IsStateOn(State.FLY))
            OnStateChange(State.FLY);
        else if (!IsGone)
            SetParamValue(ParamConst.B_FLY, true);
    }

    /// <summary>He flies backwards.</summary>
    protected virtual void OnFlyHandler()
    {
        FlyHandler fly = mEntityData.flyHandler;
        FaceToDirection(position - fly.pos, false, TURN_SPEED);
        StopMove();
        OnTweenPos(fly.pos, fly.duration, EaseType.OutQuad, 0);
    }

    public override bool IsAboutToAct =>
        !IsBeyondOrders && (IsGone ? IsAboutToRise : IsAboutToFly || !OnStunCheck() && IsAboutToStrike);

    private bool IsAboutToRise => mFightData is { } fighter && fighter.propertyData.GetLongProp(PropDefine.hp) > 0;

    private bool IsAboutToFly =>
        GetBoolValue(ParamConst.B_FLY) && !IsStateOn(State.FLY) || GetBoolValue(ParamConst.B_FLOAT) && !IsStateOn(State.FLOAT);

    private bool IsAboutToStrike =>
        GetBoolValue(ParamConst.B_ROLL) && !IsStateOn(State.SPRINT) || GetBoolValue(ParamConst.B_ATTACK) && !IsStateOn(State.SKILL);

    /// <summary>Who can't roll just then walks to its end later, if the server leads him.</summary>
    protected virtual void OnRoll(KxData data)
    {
        if (data is not RollHandler roll || IsBeyondOrders)
            return;
        BeTakenTo(roll.pos, roll.forward);
        if (IsStateOn(State.SPRINT))
        {
            OnStateChange(State.SPRINT);
            return;
        }
        StopMove();
        SetParamValue(ParamConst.B_ROLL, CanRoll);
    }

    private bool CanRoll => !OnStunCheck() &&
        GetCurState() is not (State.FLOAT or State.FLY or State.FLOORDOWN or State.DIE or State.DISAPPEAR);

    protected override void OnStateChange(long state)
    {
        base.OnStateChange(state);
        mEffect?.MoveStateChange(state == State.RUN);
        switch ((int)state)
        {
            case State.RUN:
                OnMoveHandler();
                break;
            case State.SKILL:
                OnUseSkill();
                break;
            case State.FLY:
                OnFlyHandler();
                break;
            case State.DIE when mFightData is { } fighter:
                if (fighter.IsSingleMode())
                    fighter.dieHandler.killerID = fighter.buffData.GetLastEnemy();
                fighter.ClearSpecialSkill();
                break;
            case State.SHOW:
                StopMove();
                break;
        }
    }

    /// <summary>Writes down where it is asked to go, and how. Whoever does so tells the data's listeners afterwards.</summary>
    protected ClickData NoteWay(Vector3 target)
    {
        ClickData way = mFightData!.clickData;
        way.type = 0;
        way.targetPos = target;
        way.path = mMove?.CalculatePath(target);
        return way;
    }

    public override bool CanMove(bool isForce) => mFightData is { } fighter &&
        !fighter.isRooted && (!fighter.isDead || fighter.IsSoulState()) &&
        base.CanMove(isForce);

    // What the state machine asks.

    /// <summary>Who flies dies when he lies on the ground.</summary>
    protected virtual bool OnDeadCheck() => !GetBoolValue(ParamConst.B_FLOAT) && !GetBoolValue(ParamConst.B_FLY) &&
        mFightData is { } fighter && !fighter.IsSoulState() && (fighter.IsSingleMode() || fighter.isDead);

    protected virtual bool OnStunCheck() => mFightData is { } fighter && fighter.buffData.IsHaveEffect(BuffEffectType.Stun);

    protected virtual bool OnFrozenCheck() =>
        mFightData is { } fighter && fighter.buffData.IsHaveEffect(BuffEffectType.Frozen);

    /// <summary>
    /// The effect of a buff plays until it goes, and another one may play then. Of what he came with, nobody sees the beginning.
    /// </summary>
    private void OnBuffHandler(KxData data)
    {
        if (data is not BuffNotifyData buff || mIsTakingBuffs && buff.buffEvent == BuffEvent.ADD)
            return;
        if (buff.buffEvent == BuffEvent.DEL)
            mEffect?.RemoveByTagID(buff.buffID);
        if (!mEntityData.isInHide && mEntityData.isShowEffect)
            PlayEffect(buff.effectID, BindType.Origin, null, true, 0, buff.buffID);
    }

    /// <summary>What showed on the last model, or had none to show on, shows on this one.</summary>
    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        mFightData?.buffData.UpdateAllBuffEffect();
        OnBuffListInit();
    }

    protected override void OnInHideChange(KxData data)
    {
        base.OnInHideChange(data);
        if (!mEntityData.isInHide)
            mFightData?.buffData.UpdateAllBuffEffect();
    }

    /// <summary>The buffs that he came with begin as soon as there is something to see of them.</summary>
    protected void OnBuffListInit()
    {
        if (mFightData is not { coreData: { isInitBuff: false, buffList: { } buffs } core } fighter)
            return;
        core.isInitBuff = mIsTakingBuffs = true;
        // The server has told of his life together with them.
        foreach (string name in (ReadOnlySpan<string>)[PropDefine.hpMax, PropDefine.hp])
            fighter.SetVital(name, fighter.coreProp.GetLongProp(name));
        try
        {
            foreach (Buff buff in buffs)
                fighter.buffData.AddBuff(buff);
        }
        finally
        {
            mIsTakingBuffs = false;
        }
        buffs.Clear();
    }

    /// <summary>
    /// Until then whoever is on his way keeps the speed that he was sent with, which may be a skill's. He may be about to set out.
    /// </summary>
    private void OnSpeedChange(KxData data)
    {
        if (data is PropBaseData speed)
            mMove?.SetSpeed(Math.Max(0, speed.GetFloatTotal()) * mHaste);
    }

    /// <summary>He takes on the model of what he wears.</summary>
    protected virtual void OnFashionChange(KxData data)
    {
        if (data is not PropBaseData item)
            return;
        int row = item.GetIntValue();
        if (ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, row) is { } magic)
            mEntityData.outlook.curModel = magic.model1;
        else
            LogHelper.Error("FightEntity:OnFashionChange() can't find id = " + row);
    }

    /// <summary>Who is transformed looks like that, whatever he wears.</summary>
    protected override void UpdateOutLook(OutLookData outlook)
    {
        int model = outlook.curModel;
        if (mFightData is { cosPlayData.afterID: > 0 and var transformed })
        {
            ClearEquipEffect();
            model = transformed;
        }
        if (model != mModelID)
        {
            // Effects on him go over to it.
            mModelID = model;
            ChangeModel(model, true);
        }
        OnCreateFollowEntity();
    }

    protected override void OnEquipEffectChange()
    {
        if (mFightData is not { cosPlayData.afterID: > 0 })
            base.OnEquipEffectChange();
    }

    /// <summary>Nothing hurts a soul.</summary>
    protected override void OnEffectChange(KxData data)
    {
        if (data is not EffectData { type: SpecialEffect.BehitColor } || !mEntityData.IsSoulState())
            base.OnEffectChange(data);
    }
}
