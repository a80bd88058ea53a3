using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>What only people do: rolls, gestures, dances, and jumps from rock to rock.</content>
public partial class PlayerEntity
{
    private const string JUMP_DECLINE = "jump_decline";
    private const string JUMP_OVER = "jump_down";
    private const string DANCE = "dance";
    /// <summary>Seconds by which two who dance may be apart before anybody sees it.</summary>
    private const float IN_STEP = 0.1f;
    /// <summary>How high he is then, as a part of how high he stands.</summary>
    private const float SITTING = 0.66f, LYING = 0.4f;

    /// <summary>The next part of the jump.</summary>
    private int mJumpPart;
    private JumpPathConfig? mJumpCfg;
    private JumpTween? mJumpCurveTween;
    private PositionTween? mJumpStraightTween;
    private Vector3 mJumpEnd;
    private bool mIsLanding;

    protected override void OnMoveHandler()
    {
        // In a beast's shape he runs as beasts do.
        if (mPlayerData.cosPlayData.beforeID > 0)
            PlayRunMotion();
        else if (!mPlayerData.isRide)
            PlayRunMotion(mPlayerConfig?.quickRunSpeed ?? 0);
        base.OnMoveHandler();
    }

    protected override void OnStateChange(long state)
    {
        base.OnStateChange(state);
        if (mPlayerData.isRide && IsBusy((int)state))
            UnRide();
        else if (mPlayerData.isRide)
            PlayMountMotion();
        switch ((int)state)
        {
            case State.SPRINT:
                OnRollHandler();
                break;
            case State.MEDITATION:
                Meditate();
                break;
            case State.EMOJI:
                int emote = mPlayerData.coreProp.GetIntProp(PropDefine.emoji, true);
                if (emote > 0 && emote <= mStateMotion?.Length)
                    PlayDanceMotion(mStateMotion[emote - 1]);
                break;
            case State.JUMP:
                Jump();
                break;
        }
    }

    /// <summary>Others roll to where the server says.</summary>
    protected virtual void OnRollHandler()
    {
        RollHandler roll = mPlayerData.rollHandler;
        if (roll.forward == Vector3.Zero)
            FaceToPoint(roll.pos, false, TURN_SPEED);
        else
            FaceToDirection(roll.forward, false, TURN_SPEED);
        ForgetTweenEnd();
        OnTweenPos(roll.pos, ROLL_TIME, EaseType.OutQuad, 0);
    }

    protected override float Tall => IsStateOn(State.MEDITATION) ? SITTING : IsStateOn(State.DIE) ? LYING : base.Tall;

    private void Meditate()
    {
        FaceToDirection(Vector3.UnitZ, false, TURN_SPEED);
        int motion = mPlayerData.coreProp.GetIntProp(PropDefine.impart, true) switch
        {
            1 => 0,
            2 or 3 => 1,
            _ => -1,
        };
        if (motion >= 0 && motion < mStateMotion?.Length)
            PlayMotion(mStateMotion[motion], true);
    }

    /// <summary>Gestures and dances have a file of their own.</summary>
    public void PlayDanceMotion(string motionName) => PlayMotion(motionName, false,
        $"{mModelConfig?.path}/motion_{EntityUtil.GetProfShortName(mPlayerData.coreData.prof)}_emoji.prefab");

    /// <summary>
    /// All who dance are in step, on every screen, whoever began first and whoever sees them only now: the server's clock beats time.
    /// </summary>
    private void KeepTime()
    {
        AnimationPlayer? motions = mAnimation.motionName == DANCE ? mAnimation.animation : null;
        if (motions == null || motions[DANCE] is not { Length: > 0 } dance)
            return;
        float time = (float)(GlobalContext.protoManager.CalcServerTime(false) / 1000.0 % dance.Length);
        float ahead = dance.Time % dance.Length - time;
        if (Math.Min(Math.Abs(ahead), dance.Length - Math.Abs(ahead)) > IN_STEP)
            dance.Time = time;
    }

    private void OnCollectChange(KxData data) =>
        SetParamValue(ParamConst.B_COLLECT, mPlayerData.coreProp.GetBoolProp(PropDefine.collectState));

    private void OnImpartChange(KxData data)
    {
        Pass(data, ParamConst.B_MEDIT);
        // Until he gets up.
        if (GetBoolValue(ParamConst.B_MEDIT))
            UpdateRide();
    }

    /// <summary>Nothing leads from a gesture to it.</summary>
    private void OnDancIDChange(KxData data)
    {
        Pass(data, ParamConst.B_DANCEID);
        if (GetBoolValue(ParamConst.B_DANCEID) && IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
    }

    /// <summary>Who waves already does so anew.</summary>
    private void OnEmojiChange(KxData data)
    {
        bool isOn = data is PropBaseData emote && emote.GetIntTotal() != 0;
        if (isOn)
            StopMove();
        Pass(data, ParamConst.B_EMOJI);
        if (isOn && IsStateOn(State.EMOJI))
            OnStateChange(State.EMOJI);
    }

    /// <summary>He gets off his mount to do this, and does it until the property is 0 again.</summary>
    private void Pass(KxData data, int param)
    {
        if (data is not PropBaseData activity)
            return;
        bool isOn = activity.GetIntTotal() != 0;
        if (isOn)
            UnRide();
        SetParamValue(param, isOn);
    }

    /// <summary>
    /// Nothing but their own end leads out of some of them, and nobody dies out of a gesture. Who is to act, is stunned or
    /// killed meanwhile would feel it only then.
    /// </summary>
    private void FeelWhatComes()
    {
        if (GetCurState() is not (State.COLLECT or State.MEDITATION or State.DANCEID or State.EMOJI))
            return;
        if (IsAboutToAct || OnStunCheck() || OnFrozenCheck() ||
            mPlayerData.coreProp.GetLongProp(PropDefine.hp) <= 0 && OnDeadCheck())
            EndPastime();
    }

    /// <summary>He stands on his feet, free for something else.</summary>
    private void EndPastime()
    {
        PropData props = mPlayerData.coreProp;
        props.SetProp(PropDefine.collectState, false);
        foreach (string pastime in (ReadOnlySpan<string>)[PropDefine.impart, PropDefine.danceId, PropDefine.emoji])
            props.SetProp(pastime, 0);
        if (IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
    }

    // Jumps. Each part of the path is a state of its own, until he lands.

    public override bool IsAboutToAct =>
        base.IsAboutToAct || GetBoolValue(ParamConst.B_JUMP) && !IsStateOn(State.JUMP) && !IsGone;

    protected virtual void OnJumpIDChange(KxData data)
    {
        int jump = mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, true);
        if (jump <= 0 || IsGone || ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg,
            jump.ToString(CultureInfo.InvariantCulture)) is not { paths.Count: > 0 } row)
        {
            // Before it begins, it alone holds who stands or walks. All others are free once they stand.
            bool isHeld = GetBoolValue(ParamConst.B_JUMP) && GetCurState() is State.STAND or State.SHOW or State.RUN;
            SetParamValue(ParamConst.B_JUMP, false);
            if (isHeld)
            {
                SetParamValue(ParamConst.B_LOCK_MOVE, false);
                (mPlayerData as HeroData)?.WalkOn();
            }
            if (IsInAir)
                UpdateToPoint(position);
            return;
        }
        StopJumpTweens();
        mJumpPart = 0;
        mIsLanding = false;
        mJumpCfg = row;
        UnRide();
        Stay();
        StopAttack();
        EndPastime();
        SetParamValue(ParamConst.B_LOCK_MOVE, true);
        SetParamValue(ParamConst.B_JUMP, true);
        if (IsStateOn(State.JUMP))
            OnStateChange(State.JUMP);
    }

    private void Jump()
    {
        if (mJumpCfg is not { paths: { Count: > 0 } parts })
            return;
        if (mJumpPart >= parts.Count)
        {
            LogHelper.Error("PlayerEntity.OnStateChange jumpId = " +
                $"{mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, true)}, mJumpPart = {mJumpPart},length = {parts.Count}");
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
        FaceToPoint(mJumpEnd, false, TURN_SPEED);
        SetEntityJumpPart(mJumpPart);
        if (part.jumpMotion >= 0 && part.jumpMotion < mStateMotion?.Length)
            PlayMotion(mStateMotion[part.jumpMotion], true);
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

    /// <summary>Between two rocks, or from the last one to the ground.</summary>
    private bool IsInAir => mJumpCurveTween is { started: true } || mJumpStraightTween is { started: true };

    private void StopJumpTweens()
    {
        mJumpCurveTween?.Destroy();
        mJumpStraightTween?.Destroy();
    }

    /// <summary>The way through the air ends too, or it would take him back.</summary>
    public override void UpdateToPoint(Vector3 target)
    {
        if (IsInAir)
        {
            StopJumpTweens();
            mPlayerData.coreProp.SetProp(PropDefine.jumpId, 0);
        }
        base.UpdateToPoint(target);
    }

    private void OnJumpStep(Vector3 place) => mModel.SetPosition(place, false);

    private void OnJumpFinish()
    {
        OnJumpStep(mJumpEnd);
        if (mJumpPart < mJumpCfg?.paths.Count)
        {
            OnStateChange(State.JUMP);
            return;
        }
        PutOnGround(position);
        mIsLanding = true;
        PlayMotion(JUMP_OVER, true);
    }

    /// <summary>Only the hero's jump moves the camera.</summary>
    protected virtual void SetEntityJumpPart(int part) { }

    protected override bool OnMotionPlayOver(string motion)
    {
        base.OnMotionPlayOver(motion);
        if (!IsStateOn(State.JUMP) || mJumpPart <= 0 || mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, true) <= 0)
            return true;
        if (mIsLanding)
            mPlayerData.coreProp.SetProp(PropDefine.jumpId, 0);
        else
            PlayMotion(JUMP_DECLINE, true);
        return true;
    }
}
