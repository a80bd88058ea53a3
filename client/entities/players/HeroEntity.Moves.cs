using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Where he goes, how fast, and how that sounds.</content>
public sealed partial class HeroEntity
{
    // What the scripts write as the kind of a roll.
    private const int ROLLING = 1;
    private const int QUICK_RUN = 2;
    private const int QUICK_RUN_END = 3;

    // What the scripts are told of a mount that several ride.
    private const int DRIVES = 1;
    private const int RIDES_ALONG = 2;
    private const int RIDES_ALONE = 3;

    /// <summary>His speed while he is faster than he would be by himself, what it was before, and what became of it.</summary>
    private PropBaseData? mBoosted;
    private float mOldSpeed;
    private float mQuickSpeed;
    private float mBoost;
    /// <summary>0 while none plays.</summary>
    private int mRunAudioID;
    private int mRideSoundId;

    private static int ROLL_DIS => ConfigHelper.GetParamConfig()?.GetInt("rollDis", -1) ?? -1;
    private static float ADD_SPEED_MULT => ConfigHelper.GetParamConfig()?.GetFloat("quickAddSpped") ?? 0;
    private static float MOUNT_SPEED_MULT => ConfigHelper.GetParamConfig()?.GetFloat("mountAddSpped") ?? 0;
    private static int RUN_AUDIO_ID => ConfigHelper.GetParamConfig()?.GetInt("runAudio", -1) ?? -1;
    private static int SPEED_RUN_AUDIO_ID => ConfigHelper.GetParamConfig()?.GetInt("runQuickAudio", -1) ?? -1;

    private bool IsQuick => mPlayerConfig is { } row &&
        mPlayerData.propertyData.GetFloatProp(PropDefine.speed, true) >= row.quickRunSpeed;

    public override bool CanMove(bool isForce) => mHeroData is not { isLocked: true } && base.CanMove(isForce);

    private void OnHeroStickChange(KxData data)
    {
        if (mHeroData is not { } hero)
            return;
        Vector3 direction = hero.stickData.value;
        bool isFree = Vectors.AreSame(direction, Vector3.Zero);
        if (isFree && Vectors.AreSame(hero.preStickDirection, Vector3.Zero))
            return;
        hero.preStickDirection = direction;
        if (isFree)
            StopMove();
        // Between the order and the blow or the roll he stops for a moment. Walking on would make him forget it; with the stick
        // still held he does so afterwards.
        else if (!IsAboutToAct)
            MoveToDir(direction, Vector3.Zero, true);
    }

    /// <summary>The stick is free for him again: whoever holds it sees him go on at once.</summary>
    private void OnTriggerAction(long value)
    {
        if (IsStateOn(State.SKILL) && !mAttack.IsAllowAllAction())
            return;
        SetParamValue(ParamConst.B_LOCK_MOVE, false);
        // What the player has asked for meanwhile comes before the stick, and may hold him again.
        if (IsStateOn(State.SKILL))
            TellSkill(0);
        mHeroData?.WalkOn();
    }

    public override void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClickData way = NoteWay(targetPos);
        base.MoveToPoint(targetPos, isForce, isIngroneObstruct);
        way.DirtyData();
    }

    /// <summary>The mark on the ground goes, also where he was only about to set out.</summary>
    public override void StopMove()
    {
        if (GetBoolValue(ParamConst.B_MOVE) || mMove is { } move && move.IsMove())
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
        int wanted = 0;
        if (IsStateOn(State.RUN))
            wanted = mRideSoundId != 0 ? mRideSoundId : IsQuick ? SPEED_RUN_AUDIO_ID : RUN_AUDIO_ID;
        if (wanted == mRunAudioID)
            return;
        if (mRunAudioID != 0)
            mAudio?.StopAudio(mRunAudioID);
        mRunAudioID = wanted;
        PlayAudio(wanted);
    }

    // Only one thing at a time makes him faster.

    private void AddSpeed(float factor)
    {
        mBoost = factor;
        mBoosted = mPlayerData.propertyData.GetProp(PropDefine.speed)!;
        BoostSpeed(mBoosted);
    }

    private void BoostSpeed(PropBaseData speed)
    {
        mOldSpeed = speed.GetFloatValue();
        mQuickSpeed = mOldSpeed + mOldSpeed * mBoost;
        speed.value = mQuickSpeed;
    }

    /// <summary>Told meanwhile, it counts as that which he would have by himself. What buffs add to it is no other speed.</summary>
    private void OnSpeedTold(KxData data)
    {
        if (mBoosted is { } speed && data == speed && speed.GetFloatValue() != mQuickSpeed)
            BoostSpeed(speed);
    }

    private void RevertSpeed()
    {
        if (mBoosted is not { } speed)
            return;
        mBoosted = null;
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
                if (IsQuick)
                    ChangeRun(1);
                break;
            case QUICK_RUN_END:
                ChangeRun(0);
                break;
            default:
                if (IsStateOn(State.SKILL) && !mAttack.IsAllowAllAction() || !mPlayerData.canRoll)
                    break;
                base.OnRoll(data);
                mPlayerData.clickData.VisibleTag();
                break;
        }
    }

    private void ChangeRun(int motion)
    {
        if (!IsStateOn(State.RUN) || motion >= (mStateMotion?.Length ?? 0))
            return;
        PlayMotion(mStateMotion![motion], true);
        UpdateRunAudio();
    }

    protected override void OnRollHandler()
    {
        Vector3 direction = mHeroData is { } hero && hero.stickData.IsHaveDir()
            ? Vectors.Unit(hero.stickData.value)
            : mModel.forward;
        RollHandler roll = mPlayerData.rollHandler;
        (roll.forward, roll.pos, roll.type) = (direction, mModel.position, ROLLING);
        FaceToDirection(direction, false, TURN_SPEED);
        ForgetTweenEnd();
        OnTweenPos(roll.pos + direction * ROLL_DIS, ROLL_TIME, EaseType.OutQuad, 0);
        if (mIsNetwork)
            ProtoHelper.SendSprintData(roll);
    }

    public override bool Ride()
    {
        RollHandler roll = mPlayerData.rollHandler;
        if (roll.type == QUICK_RUN)
        {
            roll.type = QUICK_RUN_END;
            OnRoll(roll);
        }
        if (!base.Ride())
            return false;
        mRideSoundId = GetModelConfig(mPlayerData.outlook.rideModelId)?.soundId ?? 0;
        RevertSpeed();
        AddSpeed(MOUNT_SPEED_MULT);
        UpdateRunAudio();
        return true;
    }

    public override bool UnRide()
    {
        if (!base.UnRide())
            return false;
        mRideSoundId = 0;
        RevertSpeed();
        AppearAnew();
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
        int status = driver == 0 ? RIDES_ALONE : IsPassenger ? RIDES_ALONG : GetRiders().Count > 0 ? DRIVES : RIDES_ALONE;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnUpdateMuchMount, [status, driver]);
        HidePassenger();
        base.OnUpdateMoreMountInfo();
    }
}
