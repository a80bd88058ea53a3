using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Actions that only players have: rolls, gestures, dances, and jumps along a path from rock to rock.
/// </content>
public partial class PlayerEntity
{
    private const string JUMP_DECLINE = "jump_decline";
    private const string JUMP_OVER = "jump_down";
    private const string DANCE = "dance";
    /// <summary>A dance is corrected if it differs from the common rhythm by more than this, in seconds.</summary>
    private const float DANCE_TOLERANCE = 0.1f;
    /// <summary>
    /// The height of the name above a sitting and a lying player, as a fraction of its height above a standing one.
    /// </summary>
    private const float SITTING_NAME_HEIGHT = 0.66f, LYING_NAME_HEIGHT = 0.4f;

    /// <summary>The index of the next part of the jump.</summary>
    private int mJumpPart;
    private JumpPathConfig? mJumpCfg;
    private JumpTween? mJumpCurveTween;
    private PositionTween? mJumpStraightTween;
    private Vector3 mJumpEnd;
    /// <summary>True after the last part of a jump, while the player lands.</summary>
    private bool mIsLanding;

    protected override void OnMoveHandler()
    {
        // A player who is transformed into a monster runs like monsters.
        if (mPlayerData.cosPlayData.beforeID > 0)
            PlayRunMotion();
        else if (!mPlayerData.isRide)
            PlayRunMotion(mPlayerConfig?.quickRunSpeed ?? 0);
        base.OnMoveHandler();
    }

    protected override void OnStateChange(long state)
    {
        base.OnStateChange(state);
        if (mPlayerData.isRide && ForbidsRiding((int)state))
            UnRide();
        else if (mPlayerData.isRide)
            PlayMountMotion();
        switch ((int)state)
        {
            case State.SPRINT:
                OnRollHandler();
                break;
            case State.MEDITATION:
                PlayMeditationMotion();
                break;
            case State.EMOJI:
                // The property contains the number of the gesture, from 1.
                int emote = mPlayerData.coreProp.GetIntProp(PropDefine.emoji, withVariation: true);
                if (emote > 0 && emote <= mStateMotion?.Length)
                    PlayDanceMotion(mStateMotion[emote - 1]);
                break;
            case State.JUMP:
                StartJumpPart();
                break;
        }
    }

    /// <summary>
    /// Starts a roll to the position that the server has sent. <see cref="HeroEntity"/> chooses the position itself.
    /// </summary>
    protected virtual void OnRollHandler()
    {
        RollHandler roll = mPlayerData.rollHandler;
        if (roll.forward == Vector3.Zero)
            FaceToPoint(roll.pos);
        else
            FaceToDirection(roll.forward);
        // Start the roll even if the last one had the same end.
        ResetTweenEnd();
        OnTweenPos(roll.pos, ROLL_TIME, EaseType.OutQuad, dropTweenHeight: 0);
    }

    protected override float TargetNameHeight => GetCurState() switch
    {
        State.MEDITATION => SITTING_NAME_HEIGHT,
        State.DIE => LYING_NAME_HEIGHT,
        _ => base.TargetNameHeight,
    };

    private void PlayMeditationMotion()
    {
        // All sitting players face the same way.
        FaceToDirection(Vector3.UnitZ);
        // The property "impart" says how the player sits. There are two motions: one for the value 1, and one for the
        // values 2 and 3.
        int motion = mPlayerData.coreProp.GetIntProp(PropDefine.impart, withVariation: true) switch
        {
            1 => 0,
            2 or 3 => 1,
            _ => -1,
        };
        if (motion >= 0 && motion < mStateMotion?.Length)
            PlayMotion(mStateMotion[motion], isFix: true);
    }

    /// <summary>Plays a gesture or dance. These motions are in an extra file.</summary>
    public void PlayDanceMotion(string motionName)
    {
        string calling = EntityUtil.GetProfShortName(mPlayerData.coreData.prof);
        PlayMotion(motionName, isFix: false, $"{mModelConfig?.path}/motion_{calling}_emoji.prefab");
    }

    /// <summary>
    /// Keeps all dancers in the same rhythm on every client, no matter when they started. The rhythm follows the
    /// server's clock.
    /// </summary>
    private void SynchronizeDance()
    {
        if (mAnimation.motionName != DANCE)
            return;
        AnimationPlayer? motions = mAnimation.animation;
        if (motions == null || motions[DANCE] is not { Length: > 0 } dance)
            return;
        double serverSeconds = GlobalContext.protoManager.CalcServerTime(bSecond: false) / 1000.0;
        float time = (float)(serverSeconds % dance.Length);
        // The dance repeats, so its end is as close to the start as its first moments are.
        float difference = Math.Abs(dance.Time % dance.Length - time);
        if (Math.Min(difference, dance.Length - difference) > DANCE_TOLERANCE)
            dance.Time = time;
    }

    private void OnCollectChange(KxData data) =>
        SetParamValue(ParamConst.B_COLLECT, mPlayerData.coreProp.GetBoolProp(PropDefine.collectState));

    /// <summary>Makes the player sit down or get up. The property "impart" is 0 unless the player sits.</summary>
    private void OnImpartChange(KxData data)
    {
        // "impart" and B_MEDIT (for meditation) both mean that the player sits. SetActivity makes a rider dismount.
        SetActivity(data, ParamConst.B_MEDIT);
        // A sitting player can't ride. UpdateRide stores whether this player has to mount after getting up.
        if (GetBoolValue(ParamConst.B_MEDIT))
            UpdateRide();
    }

    /// <summary>
    /// Starts or ends a dance. There is no transition from the state for gestures to the one for dances, so a gesture
    /// has to end first.
    /// </summary>
    private void OnDancIDChange(KxData data)
    {
        SetActivity(data, ParamConst.B_DANCEID);
        if (GetBoolValue(ParamConst.B_DANCEID) && IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
    }

    /// <summary>Starts or ends a gesture. If one is already playing, it starts again.</summary>
    private void OnEmojiChange(KxData data)
    {
        bool isOn = data is PropBaseData emote && emote.GetIntWithVariation() != 0;
        if (isOn)
            StopMove();
        SetActivity(data, ParamConst.B_EMOJI);
        if (isOn && IsStateOn(State.EMOJI))
            OnStateChange(State.EMOJI);
    }

    /// <summary>
    /// Starts an activity, or ends it if its property is 0. A rider dismounts before the activity starts.
    /// </summary>
    /// <param name="data">The property of the activity.</param>
    /// <param name="param">The state machine's parameter for this activity.</param>
    private void SetActivity(KxData data, int param)
    {
        if (data is not PropBaseData activity)
            return;
        bool isOn = activity.GetIntWithVariation() != 0;
        if (isOn)
            UnRide();
        SetParamValue(param, isOn);
    }

    /// <summary>
    /// Ends the current activity if another action is waiting, or if the player is stunned, frozen or dead. This is
    /// necessary because the state machine doesn't have transitions for all these cases.
    /// </summary>
    private void EndActivityIfInterrupted()
    {
        if (GetCurState() is not (State.COLLECT or State.MEDITATION or State.DANCEID or State.EMOJI))
            return;
        bool isDead = mPlayerData.coreProp.GetLongProp(PropDefine.hp) <= 0 && OnDeadCheck();
        if (isDead || HasPendingAction || OnStunCheck() || OnFrozenCheck())
            EndActivities();
    }

    /// <summary>Ends all activities, so that the player can do something else.</summary>
    private void EndActivities()
    {
        PropData props = mPlayerData.coreProp;
        props.SetProp(PropDefine.collectState, false);
        // 0 means that the player doesn't sit.
        props.SetProp(PropDefine.impart, 0);
        props.SetProp(PropDefine.danceId, 0);
        props.SetProp(PropDefine.emoji, 0);
        // The other states end when their property is reset, but the state for gestures doesn't.
        if (IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
    }

    // Jumps. For each part of the path, the state JUMP starts again, until the player lands.

    public override bool HasPendingAction => base.HasPendingAction || IsAboutToJump;

    /// <summary>
    /// True if a requested jump will start soon. A stunned or frozen player jumps only after the buff. The events from the
    /// server must not wait for that, because one of them may end the buff.
    /// </summary>
    private bool IsAboutToJump =>
        IsPending(ParamConst.B_JUMP, State.JUMP) && !IsDeadOrFading && !OnStunCheck() && !OnFrozenCheck();

    protected virtual void OnJumpIDChange(KxData data)
    {
        int jump = mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, withVariation: true);
        JumpPathConfig? path = null;
        if (jump > 0 && !IsDeadOrFading)
            path = ConfigHelper.GetConfig<JumpPathConfig>(
                ResourceDefine.JumpPathCfg, jump.ToString(CultureInfo.InvariantCulture));
        if (path is { paths.Count: > 0 })
            RequestJump(path);
        else
            EndJump();
    }

    private void EndJump()
    {
        // A requested jump blocks walking even before it starts. If the player still stands or runs, allow walking again.
        // In other states, the player can walk again as soon as they stand.
        bool isOnFeet = GetCurState() is State.STAND or State.SHOW or State.RUN;
        bool canWalkAgain = isOnFeet && GetBoolValue(ParamConst.B_JUMP);
        SetParamValue(ParamConst.B_JUMP, false);
        if (canWalkAgain)
        {
            SetParamValue(ParamConst.B_LOCK_MOVE, false);
            (mPlayerData as HeroData)?.ResumeWalk();
        }
        // Let a player in the air land here.
        if (IsInAir)
            UpdateToPoint(position);
    }

    /// <summary>
    /// Requests a jump, which starts as soon as the state machine allows it. A jump that has already started begins
    /// again with the new path.
    /// </summary>
    private void RequestJump(JumpPathConfig path)
    {
        StopJumpTweens();
        mJumpPart = 0;
        mIsLanding = false;
        mJumpCfg = path;
        UnRide();
        Stay();
        StopAttack();
        EndActivities();
        SetParamValue(ParamConst.B_LOCK_MOVE, true);
        SetParamValue(ParamConst.B_JUMP, true);
        // A player who is already jumping stays in this state, so start the first part of the new path here.
        if (IsStateOn(State.JUMP))
            OnStateChange(State.JUMP);
    }

    /// <summary>Starts the jump to the next rock, or to the ground.</summary>
    private void StartJumpPart()
    {
        if (mJumpCfg is not { paths: { Count: > 0 } parts })
            return;
        if (mJumpPart >= parts.Count)
        {
            int jump = mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, withVariation: true);
            LogHelper.Error($"PlayerEntity.OnStateChange jumpId = {jump}, mJumpPart = {mJumpPart},length = {parts.Count}");
            mJumpPart = parts.Count - 1;
        }
        JumpPathInfoConfig part = parts[mJumpPart];
        mJumpEnd = MathHelper.ToVector3(part.downPos);
        if (mJumpPart == parts.Count - 1)
            mJumpEnd = CommonHelper.GetGroundPosition(mJumpEnd);
        if (part.jumpType != 0)
            JumpCurve(part);
        else
            JumpStraight(part.continueTime);
        FaceToPoint(mJumpEnd);
        SetEntityJumpPart(mJumpPart);
        if (part.jumpMotion >= 0 && part.jumpMotion < mStateMotion?.Length)
            PlayMotion(mStateMotion[part.jumpMotion], isFix: true);
        mJumpPart++;
    }

    private void JumpCurve(JumpPathInfoConfig part)
    {
        if (mJumpCurveTween is null)
        {
            mJumpCurveTween = (JumpTween)EffectHelper.CreateTween(TweenType.Jump)!;
            mJumpCurveTween.onChange = OnJumpStep;
            mJumpCurveTween.onFinish = OnJumpFinish;
        }
        mJumpCurveTween.SetParam(
            position, mJumpEnd, part.continueTime, (JumpTweenType)part.jumpType, part.gravitySpeed);
        mJumpCurveTween.Reset();
        mJumpCurveTween.Execute();
    }

    private void JumpStraight(float time)
    {
        if (mJumpStraightTween is null)
        {
            mJumpStraightTween = (PositionTween)EffectHelper.CreateTween(TweenType.Position)!;
            mJumpStraightTween.onChange = OnJumpStep;
            mJumpStraightTween.onFinish = OnJumpFinish;
        }
        mJumpStraightTween.SetParam(position, mJumpEnd, time, EaseType.Linear);
        mJumpStraightTween.Reset();
        mJumpStraightTween.Execute();
    }

    /// <summary>True while the player is moving through the air, to the next rock or to the ground.</summary>
    private bool IsInAir => mJumpCurveTween is { started: true } || mJumpStraightTween is { started: true };

    private void StopJumpTweens()
    {
        mJumpCurveTween?.Destroy();
        mJumpStraightTween?.Destroy();
    }

    /// <summary>
    /// Places the player on the ground at this point. A jump ends, because it would take the player back.
    /// </summary>
    public override void UpdateToPoint(Vector3 target)
    {
        if (IsInAir)
        {
            StopJumpTweens();
            mPlayerData.coreProp.SetProp(PropDefine.jumpId, 0);
        }
        base.UpdateToPoint(target);
    }

    private void OnJumpStep(Vector3 next) => mModel.SetPosition(next, isWorld: false);

    private void OnJumpFinish()
    {
        OnJumpStep(mJumpEnd);
        if (mJumpPart < mJumpCfg?.paths.Count)
        {
            // This starts the next part of the jump.
            OnStateChange(State.JUMP);
            return;
        }
        PlaceOnGround(position);
        mIsLanding = true;
        PlayMotion(JUMP_OVER, isFix: true);
    }

    /// <summary>Reports which part of a jump starts. Only the hero needs this, for the camera.</summary>
    protected virtual void SetEntityJumpPart(int part) { }

    protected override bool OnMotionPlayOver(string motion)
    {
        base.OnMotionPlayOver(motion);
        bool isJumping = IsStateOn(State.JUMP) && mJumpPart > 0 &&
            mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, withVariation: true) > 0;
        // The jump ends after the motion for landing. After any other motion, the player is still in the air and falls.
        if (isJumping && mIsLanding)
            mPlayerData.coreProp.SetProp(PropDefine.jumpId, 0);
        else if (isJumping)
            PlayMotion(JUMP_DECLINE, isFix: true);
        // The event ignores the results of its handlers.
        return true;
    }
}
