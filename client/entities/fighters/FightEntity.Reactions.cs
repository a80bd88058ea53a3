using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// What happens to a fighter: hits, buffs, rolls, death. If the client simulates the fighter, a hit also reduces its
/// health. Otherwise the server sends the damage separately, and the hit is only shown.
/// </content>
public abstract partial class FightEntity
{
    /// <summary>
    /// The number of attributes that can strengthen a hit between players. The type <see cref="DamageType.HH_HURT"/>
    /// belongs to the first attribute, and the types after it belong to the others.
    /// </summary>
    private const int PVP_ATTRIBUTE_COUNT = DamageType.WX_HURT - DamageType.HH_HURT + 1;

    protected override void OnBehit(KxData data)
    {
        if (data is not BeHitBoxData hit)
            return;
        OnBehitStateHandler(hit);
        OnGotDamage(attackerId: hit.hitId, hit.hurt, hit.hitBoxConfig);
    }

    /// <summary>Chooses the reaction to a hit, such as staggering or flying away.</summary>
    protected virtual void OnBehitStateHandler(BeHitBoxData hit)
    {
        if (mFightData is not { isDead: false } fighter || IsStateOn(State.SPRINT))
            return;
        int reaction = EntityUtil.GetState(hit.targetMotion);
        if (reaction is State.FLOAT or State.FLY && fighter.isImmovable)
            return;
        // Players can't throw each other into the air, and neither can damage without an attacker. Such hits only make
        // the fighter stagger.
        if (!EntityUtil.IsEffectBehit(hit.belongType, entityType))
            reaction = State.RIGIDITY;
        bool isStagger = reaction is State.RIGIDITY or State.RigiditySlight;
        if (isStagger && IsStateOn(reaction))
        {
            // The fighter is already staggering. The state stays the same, but its motion starts again.
            OnStateChange(reaction);
            return;
        }
        int param = reaction switch
        {
            State.RIGIDITY => ParamConst.B_RIGIDITY,
            State.RigiditySlight => ParamConst.B_RIGIDITY_SLIGHT,
            State.FLOAT => ParamConst.B_FLOAT,
            // If the server controls the fighter, it sends the throw separately (see OnFly).
            State.FLY when fighter.IsSingleMode() => ParamConst.B_FLY,
            State.STUN => ParamConst.B_STUN,
            _ => 0,
        };
        if (param != 0)
            SetParamValue(param, true);
    }

    /// <summary>Takes the damage of a hit, and shows it.</summary>
    /// <param name="hurt">The damage.</param>
    /// <param name="hitBox">The table row of the hit, which names its effects, or null.</param>
    protected virtual void OnGotDamage(long attackerId, int hurt, HitBoxStruct? hitBox)
    {
        if (mFightData is not { coreData.behitBox: var hit } fighter)
            return;
        // The damage isn't shown if the server has sent the hit. It then sends the damage and the health separately.
        if (hurt > 0 && hit.isShowDamage)
            ReduceHealth(fighter, hurt);
        if (!hit.isAttackerHide && hit.isShowBehitEffect)
            ShowHit(attackerId, hitBox);
        if (!hit.isShowDamage)
            return;
        // Above a fighter that has blocked a hit, two texts appear: the word "blocked", and then the damage.
        if (hit.isBlock)
            fighter.damage.Trigger(DamageType.BLOCK, attackerId, NO_DAMAGE, isShake: false);
        fighter.damage.Trigger(GetDamageType(hit), attackerId, hurt, hit.isShake);
    }

    /// <summary>
    /// Shows the effects of a hit. The attacker usually plays the sound of the hit. If the server has sent the hit, this
    /// method plays the sound.
    /// </summary>
    protected void ShowHit(long attackerId, HitBoxStruct? hitBox)
    {
        mBehit?.HandleEffects(attackerId, hitBox);
        if (mFightData is { coreData.behitBox.isShowDamage: false })
            PlayAudio(GetHitSound(hitBox));
    }

    /// <summary>
    /// Subtracts the damage from the health. The first hit after the end of a transformation is skipped, because the
    /// health that the server has sent already includes this hit.
    /// </summary>
    private void ReduceHealth(FightData fighter, int hurt)
    {
        // After a transformation, the health that the server has sent already includes the next hit.
        if (fighter.cosPlayData.aysnHp)
        {
            fighter.cosPlayData.aysnHp = false;
            return;
        }
        // These are the fighter's own properties or those of its transformation. Each has a health of its own.
        PropData props = fighter.propertyData;
        bool isTransformed = props == fighter.changeProp;
        long hp = (isTransformed ? mTransformationHp : mHp).GetLongValue();
        if (hp > 0)
            props.SetProp(PropDefine.hp, Math.Max(0, hp - hurt));
    }

    /// <summary>
    /// Returns how the damage number is displayed. In fights between players, an attribute can strengthen a hit. The
    /// number then shows this attribute, even if the hit was also critical.
    /// </summary>
    private static DamageType GetDamageType(BeHitBoxData hit) => hit switch
    {
        // HH_HURT is the type for attribute 1. The types for the other attributes follow it.
        { pvpAttr: >= 1 and <= PVP_ATTRIBUTE_COUNT } => DamageType.HH_HURT + hit.pvpAttr - 1,
        { isRout: true, isCrit: true } => DamageType.ROUT_CRIT,
        { isRout: true } => DamageType.ROUT,
        { isCrit: true } => DamageType.CRIT,
        _ => DamageType.HURT,
    };

    // Orders from the fighter's data.

    /// <summary>
    /// True if orders are ignored because the fighter is jumping or frozen. They aren't carried out later either,
    /// because the fighter may be somewhere else by then.
    /// </summary>
    private bool IgnoresOrders => IsStateOn(State.JUMP) || OnFrozenCheck();

    /// <summary>True if the fighter is dead. Orders can only change its position.</summary>
    protected bool IsDeadOrFading => GetCurState() is State.DIE or State.DISAPPEAR;

    /// <summary>Throws the fighter. If the fighter is already flying, the new throw replaces the current one.</summary>
    protected override void OnFly(KxData data)
    {
        if (IgnoresOrders)
            return;
        Vector3 target = mEntityData.flyHandler.pos;
        SetForcedMoveGoal(target, forward: position - target);
        // The state of a flying fighter stays the same, so start the new throw here.
        if (IsStateOn(State.FLY))
            OnStateChange(State.FLY);
        else if (!IsDeadOrFading)
            SetParamValue(ParamConst.B_FLY, true);
    }

    /// <summary>Starts the movement of a throw. The fighter flies backwards.</summary>
    protected virtual void OnFlyHandler()
    {
        FlyHandler fly = mEntityData.flyHandler;
        FaceToDirection(position - fly.pos);
        StopMove();
        OnTweenPos(fly.pos, fly.duration, EaseType.OutQuad, dropTweenHeight: 0);
    }

    public override bool HasPendingAction
    {
        get
        {
            if (IgnoresOrders)
                return false;
            if (IsDeadOrFading)
                return IsAboutToRevive;
            return IsAboutToBeThrown || (!OnStunCheck() && IsAboutToRollOrAttack);
        }
    }

    private bool IsAboutToRevive => mFightData is { } fighter && fighter.propertyData.GetLongProp(PropDefine.hp) > 0;

    private bool IsAboutToBeThrown => IsPending(ParamConst.B_FLY, State.FLY) || IsPending(ParamConst.B_FLOAT, State.FLOAT);

    private bool IsAboutToRollOrAttack =>
        IsPending(ParamConst.B_ROLL, State.SPRINT) || IsPending(ParamConst.B_ATTACK, State.SKILL);

    /// <summary>Returns whether an action has been requested, but its state hasn't started yet.</summary>
    /// <param name="request">The state machine's parameter for the request.</param>
    protected bool IsPending(int request, int state) => GetBoolValue(request) && !IsStateOn(state);

    /// <summary>
    /// Starts a roll. A fighter that can't roll now walks to the end of the roll later, if the server controls its
    /// position.
    /// </summary>
    protected virtual void OnRoll(KxData data)
    {
        if (data is not RollHandler roll || IgnoresOrders)
            return;
        SetForcedMoveGoal(roll.pos, roll.forward);
        // SPRINT is the state of a rolling fighter. During a roll the state stays the same, so start the new roll here.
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

    /// <summary>
    /// Writes the target and the path of a walk to the data. When the walk has started, the caller must call DirtyData
    /// on the result, to report the change.
    /// </summary>
    protected ClickData RecordWalk(Vector3 target)
    {
        ClickData walk = mFightData!.clickData;
        walk.type = ClickData.WALKING;
        walk.targetPos = target;
        walk.path = mMove?.CalculatePath(target);
        return walk;
    }

    public override bool CanMove(bool isForce)
    {
        if (mFightData is not { isRooted: false } fighter)
            return false;
        bool isAliveOrSoul = !fighter.isDead || fighter.IsSoulState();
        return isAliveOrSoul && base.CanMove(isForce);
    }

    // Conditions that the state machine checks.

    /// <summary>
    /// Returns whether the fighter can die now. A fighter in the air dies later, when it lies on the ground.
    /// </summary>
    protected virtual bool OnDeadCheck()
    {
        bool isInAir = GetBoolValue(ParamConst.B_FLOAT) || GetBoolValue(ParamConst.B_FLY);
        if (isInAir || mFightData is not { } fighter || fighter.IsSoulState())
            return false;
        return fighter.IsSingleMode() || fighter.isDead;
    }

    protected virtual bool OnStunCheck() => mFightData is { } fighter && fighter.buffData.IsHaveEffect(BuffEffectType.Stun);

    protected virtual bool OnFrozenCheck() =>
        mFightData is { } fighter && fighter.buffData.IsHaveEffect(BuffEffectType.Frozen);

    /// <summary>
    /// Shows the effect of a buff while the buff lasts, and possibly another one at its end. The start isn't shown for
    /// buffs that the fighter already had when it was created.
    /// </summary>
    private void OnBuffHandler(KxData data)
    {
        if (data is not BuffNotifyData buff || (mIsAddingInitialBuffs && buff.buffEvent == BuffEvent.ADD))
            return;
        if (buff.buffEvent == BuffEvent.DEL)
            mEffect?.RemoveByTagID(buff.buffID);
        if (!mEntityData.isInHide && mEntityData.isShowEffect)
            PlayEffect(buff.effectID, BindType.Origin, parent: null, isLoadWait: true, relatedEntityId: 0, buff.buffID);
    }

    /// <summary>Shows the effects of the current buffs on the new model.</summary>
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

    /// <summary>
    /// Adds the buffs that the fighter had when it was created. This waits for the model, which shows them.
    /// </summary>
    protected void OnBuffListInit()
    {
        if (mFightData is not { coreData: { isInitBuff: false, buffList: { } buffs } core } fighter)
            return;
        core.isInitBuff = true;
        mIsAddingInitialBuffs = true;
        // The health was sent together with these buffs and already includes them. Mark it as set by the server, so
        // that the buffs don't change it again.
        fighter.SetServerProp(PropDefine.hpMax, fighter.coreProp.GetLongProp(PropDefine.hpMax));
        fighter.SetServerProp(PropDefine.hp, fighter.coreProp.GetLongProp(PropDefine.hp));
        try
        {
            foreach (Buff buff in buffs)
                fighter.buffData.AddBuff(buff);
        }
        finally
        {
            mIsAddingInitialBuffs = false;
        }
        buffs.Clear();
    }

    /// <summary>
    /// Applies a new speed at once. Without this, a moving fighter would keep the speed with which it has started, for
    /// example that of a skill.
    /// </summary>
    private void OnSpeedChange(KxData data)
    {
        if (data is PropBaseData speed)
            mMove?.SetSpeed(Math.Max(0, speed.GetFloatWithVariation()) * mSpeedFactor);
    }

    /// <summary>
    /// Called when the fighter wears an item that changes its whole model. Sets the model of this item.
    /// </summary>
    protected virtual void OnFashionChange(KxData data)
    {
        // The property contains the ID of the item. The rows of all items that can be worn are in MagicCfg.
        if (data is not PropBaseData fashion)
            return;
        int itemId = fashion.GetIntValue();
        if (ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, itemId) is { } item)
            mEntityData.outlook.curModel = item.model1;
        else
            LogHelper.Error("FightEntity:OnFashionChange() can't find id = " + itemId);
    }

    /// <summary>
    /// Updates the model. A transformed fighter has the model of its transformation, and no effects of worn items.
    /// </summary>
    protected override void UpdateOutLook(OutLookData outlook)
    {
        int model = outlook.curModel;
        if (mFightData is { cosPlayData.afterID: > 0 and var transformed })
        {
            ClearEquipEffect();
            model = transformed;
        }
        // The effects on the fighter stay and are attached to the new model.
        if (model != mModelID)
        {
            mModelID = model;
            ChangeModel(model, updateAction: true);
        }
        OnCreateFollowEntity();
    }

    protected override void OnEquipEffectChange()
    {
        if (mFightData is not { cosPlayData.afterID: > 0 })
            base.OnEquipEffectChange();
    }

    /// <summary>Ignores the flash for a hit if the fighter is a soul (a dead player who moves around).</summary>
    protected override void OnEffectChange(KxData data)
    {
        if (data is not EffectData { type: SpecialEffect.BehitColor } || !mEntityData.IsSoulState())
            base.OnEffectChange(data);
    }
}
