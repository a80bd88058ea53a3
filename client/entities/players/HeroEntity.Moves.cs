using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>The hero's movement: its direction, speed and sounds.</content>
public sealed partial class HeroEntity
{
    // The types of a roll, as the scripts write them.
    private const int NORMAL_ROLL = 1;
    private const int QUICK_RUN = 2;
    private const int QUICK_RUN_END = 3;

    /// <summary>The indexes of the motions for running in the list of the current state.</summary>
    private const int RUN_MOTION = 0, FAST_RUN_MOTION = 1;

    // The hero's role on a mount for several players, as the scripts receive it.
    private const int DRIVER = 1;
    private const int PASSENGER = 2;
    private const int SINGLE_RIDER = 3;

    /// <summary>The speed property while a mount or a quick run raises it, otherwise null.</summary>
    private PropBaseData? mBoostedSpeed;
    /// <summary>The speed without a mount or quick run.</summary>
    private float mOldSpeed;
    /// <summary>The speed with a mount or quick run.</summary>
    private float mQuickSpeed;
    /// <summary>How much a mount or quick run raises the speed, as a fraction of the normal speed.</summary>
    private float mSpeedBoost;
    /// <summary>The ID of the sound that plays while the hero runs, or 0 if there is none now.</summary>
    private int mRunAudioID;
    /// <summary>The ID of the sound that the mount makes when it runs, or 0.</summary>
    private int mRideSoundId;

    private static int ROLL_DIS => ConfigHelper.GetParamConfig()?.GetInt("rollDis", -1) ?? -1;
    private static float ADD_SPEED_MULT => ConfigHelper.GetParamConfig()?.GetFloat("quickAddSpped") ?? 0;
    private static float MOUNT_SPEED_MULT => ConfigHelper.GetParamConfig()?.GetFloat("mountAddSpped") ?? 0;
    private static int RUN_AUDIO_ID => ConfigHelper.GetParamConfig()?.GetInt("runAudio", -1) ?? -1;
    private static int SPEED_RUN_AUDIO_ID => ConfigHelper.GetParamConfig()?.GetInt("runQuickAudio", -1) ?? -1;

    private bool IsRunningFast => mPlayerConfig is { } row && Speed >= row.quickRunSpeed;

    public override bool CanMove(bool isForce) => mHeroData is not { isLocked: true } && base.CanMove(isForce);

    private void OnHeroStickChange(KxData data)
    {
        if (mHeroData is not { } hero)
            return;
        Vector3 direction = hero.stickData.value;
        bool isReleased = Vectors.AreClose(direction, Vector3.Zero);
        bool wasReleased = Vectors.AreClose(hero.preStickDirection, Vector3.Zero);
        if (isReleased && wasReleased)
            return;
        hero.preStickDirection = direction;
        if (isReleased)
            StopMove();
        // Walking would cancel an order to attack or roll that hasn't started yet. If the player still holds the
        // joystick after that action, the hero walks then.
        else if (!HasPendingAction)
            MoveToDir(direction, targetPosi: Vector3.Zero, faceOn: true);
    }

    /// <summary>
    /// Called when the joystick can move the hero again. If the player is already holding the joystick, the hero walks
    /// on at once.
    /// </summary>
    private void OnTriggerAction(long value)
    {
        if (IsStateOn(State.SKILL) && !mAttack.IsAllowAllAction())
            return;
        SetParamValue(ParamConst.B_LOCK_MOVE, false);
        // Notify the scripts before the hero walks on. They may start an action that the player has requested in the
        // meantime, which can block walking again.
        if (IsStateOn(State.SKILL))
            NotifyActiveSkill(skillId: 0);
        mHeroData?.ResumeWalk();
    }

    public override void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClickData walk = RecordWalk(targetPos);
        base.MoveToPoint(targetPos, isForce, isIngroneObstruct);
        walk.DirtyData();
    }

    /// <summary>
    /// Stops the hero and removes the mark at its target, even if the hero hasn't started to walk yet.
    /// </summary>
    public override void StopMove()
    {
        bool isMoving = mMove is { } move && move.IsMove();
        if (isMoving || GetBoolValue(ParamConst.B_MOVE))
            mPlayerData.clickData.VisibleTag();
        base.StopMove();
    }

    protected override void OnMovePointEnd(long value)
    {
        base.OnMovePointEnd(value);
        if (mHeroData is { } hero && hero.stickData.IsHaveDir())
            OnTriggerAction(0);
    }

    protected override void OnStateChange(long state)
    {
        base.OnStateChange(state);
        UpdateRunAudio();
    }

    private void UpdateRunAudio()
    {
        int sound = GetRunAudio();
        if (sound == mRunAudioID)
            return;
        if (mRunAudioID != 0)
            mAudio?.StopAudio(mRunAudioID);
        mRunAudioID = sound;
        PlayAudio(sound);
    }

    /// <summary>Returns the ID of the sound that should play now, or 0 if the hero isn't running.</summary>
    private int GetRunAudio()
    {
        if (!IsStateOn(State.RUN))
            return 0;
        if (mRideSoundId != 0)
            return mRideSoundId;
        return IsRunningFast ? SPEED_RUN_AUDIO_ID : RUN_AUDIO_ID;
    }

    // The speed. Either a mount or a quick run can raise it, but not both at the same time.

    private void AddSpeed(float factor)
    {
        mSpeedBoost = factor;
        mBoostedSpeed = mPlayerData.propertyData.GetProp(PropDefine.speed)!;
        BoostSpeed(mBoostedSpeed);
    }

    private void BoostSpeed(PropBaseData speed)
    {
        mOldSpeed = speed.GetFloatValue();
        mQuickSpeed = mOldSpeed + mOldSpeed * mSpeedBoost;
        speed.value = mQuickSpeed;
    }

    /// <summary>
    /// Called when the speed property changes. While a mount or a quick run raises the speed, a new value is the new
    /// normal speed, so it is raised too. Buffs don't change this value.
    /// </summary>
    private void OnNormalSpeedChange(KxData data)
    {
        if (mBoostedSpeed is { } speed && data == speed && speed.GetFloatValue() != mQuickSpeed)
            BoostSpeed(speed);
    }

    private void RevertSpeed()
    {
        if (mBoostedSpeed is not { } speed)
            return;
        mBoostedSpeed = null;
        speed.value = mOldSpeed;
    }

    protected override void OnRoll(KxData data)
    {
        if (data is not RollHandler roll)
            return;
        RevertSpeed();
        UnRide();
        if (mPlayerData.IsSoulState())
            return;
        switch (roll.type)
        {
            case QUICK_RUN:
                AddSpeed(ADD_SPEED_MULT);
                if (IsRunningFast)
                    SetRunMotion(FAST_RUN_MOTION);
                break;
            case QUICK_RUN_END:
                SetRunMotion(RUN_MOTION);
                break;
            default:
                bool isHeldBySkill = IsStateOn(State.SKILL) && !mAttack.IsAllowAllAction();
                if (isHeldBySkill || !mPlayerData.canRoll)
                    break;
                base.OnRoll(data);
                // The roll ends a walk to a point.
                mPlayerData.clickData.VisibleTag();
                break;
        }
    }

    private void SetRunMotion(int motion)
    {
        if (!IsStateOn(State.RUN) || motion >= (mStateMotion?.Length ?? 0))
            return;
        PlayMotion(mStateMotion![motion], isFix: true);
        UpdateRunAudio();
    }

    protected override void OnRollHandler()
    {
        Vector3 direction = mModel.forward;
        if (mHeroData is { } hero && hero.stickData.IsHaveDir())
            direction = Vectors.NormalizeOrZero(hero.stickData.value);
        RollHandler roll = mPlayerData.rollHandler;
        roll.forward = direction;
        roll.pos = mModel.position;
        roll.type = NORMAL_ROLL;
        FaceToDirection(direction);
        // Start the roll even if the last one had the same end.
        ResetTweenEnd();
        OnTweenPos(roll.pos + direction * ROLL_DIS, ROLL_TIME, EaseType.OutQuad, dropTweenHeight: 0);
        if (mIsNetwork)
            ProtoHelper.SendSprintData(roll);
    }

    public override bool Ride()
    {
        RollHandler roll = mPlayerData.rollHandler;
        // End a fast run first, because it has a speed and a motion of its own.
        if (roll.type == QUICK_RUN)
        {
            roll.type = QUICK_RUN_END;
            OnRoll(roll);
        }
        bool isRiding = base.Ride();
        if (!isRiding)
            return false;
        mRideSoundId = GetModelConfig(mPlayerData.outlook.rideModelId)?.soundId ?? 0;
        RevertSpeed();
        AddSpeed(MOUNT_SPEED_MULT);
        UpdateRunAudio();
        return true;
    }

    public override bool UnRide()
    {
        bool wasRiding = base.UnRide();
        if (!wasRiding)
            return false;
        mRideSoundId = 0;
        RevertSpeed();
        ReapplyAppearance();
        UpdateRunAudio();
        return true;
    }

    protected override void OnUpdateMoreMountInfo()
    {
        PropData props = mPlayerData.coreProp;
        long driver = props.GetLongProp(PropDefine.driverId);
        RevertSpeed();
        if (IsPassenger || mPlayerData.isRide)
            AddSpeed(MOUNT_SPEED_MULT);
        // "More mount" and "much mount" both stand for a mount with several seats.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnUpdateMuchMount, [GetRiderType(driver), driver]);
        UpdatePassengerVisibility();
        base.OnUpdateMoreMountInfo();
    }

    /// <summary>Returns whether the hero rides alone, drives others or is a passenger.</summary>
    /// <param name="driver">The ID of the driver, or 0 if the hero doesn't share a mount.</param>
    private int GetRiderType(long driver)
    {
        if (driver == 0)
            return SINGLE_RIDER;
        if (IsPassenger)
            return PASSENGER;
        return GetRiderCallings().Count > 0 ? DRIVER : SINGLE_RIDER;
    }
}
