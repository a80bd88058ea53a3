using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// How it comes to rest where others know it to stand. Whatever went astray on the way there is put right, but nobody turns
/// round for half a step.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>Metres by which it may stand beside its place.</summary>
    private const float HALF_STEP = 0.4f;
    /// <summary>Who is moved by less hasn't gone anywhere.</summary>
    private const float MOVED = 0.05f;

    /// <summary>
    /// Where it is to stand, and to look then; null once it does. Whatever stops it on its way there only puts that off. What takes
    /// it elsewhere calls <see cref="ForgetRest"/> when it is told, for it may begin after the next place to stand is known.
    /// </summary>
    private (Vector3 Place, Vector3 Forward)? mRest;

    /// <summary>The way on which nobody sees it, by real time; null when it stands or is seen.</summary>
    private (Vector3 Start, Vector3 End, Vector3? Forward, double Began, float Seconds)? mPassage;

    /// <summary>By so much faster than its speed it walks.</summary>
    protected float mHaste = 1;

    public void Hurry(float haste) => mHaste = haste;

    public void StandAt(Vector3 place, Vector3 forward)
    {
        mRest = (place, forward);
        ComeToRest();
    }

    public virtual bool IsAboutToAct => false;

    /// <summary>A roll or a throw is to take him there. However it ends, that is where others have him.</summary>
    protected void Expect(Vector3 place, Vector3 forward)
    {
        mPassage = null;
        mRest = (place, forward);
    }

    /// <summary>
    /// Where a roll or a throw ends: at the first wall, behind which he doesn't go on foot either. By the time that it begins, he may
    /// be known to stand elsewhere.
    /// </summary>
    protected Vector3 FindEnd(Vector3 told)
    {
        if (mRest is not { } rest)
            return told;
        if (rest.Place == told)
            mRest = (mMove?.Reach(told) ?? told, rest.Forward);
        return mRest.Value.Place;
    }

    /// <summary>A way, a blow, a roll, a throw, a jump or another place: he doesn't go there any more.</summary>
    protected void ForgetRest() => mRest = null;

    public void Stay()
    {
        ForgetRest();
        StopMove();
    }

    public bool TryPass(Vector3 start, Vector3 end, float speed, Vector3? forward)
    {
        if (inView)
            return false;
        BePlaced(start);
        Vector3 way = (end - start) with { Y = 0 };
        if (speed <= 0 || way.Length() < MOVED)
        {
            StandAt(end, forward ?? this.forward);
            return true;
        }
        LeaveFor(way);
        mPassage = (start, end, forward, Time.RealNow, way.Length() / speed);
        return true;
    }

    /// <summary>Once it is seen, it walks.</summary>
    private void Pass()
    {
        if (mPassage is not { } way)
            return;
        float part = (float)(Time.RealNow - way.Began) / way.Seconds;
        if (part < 1 && !inView)
        {
            mModel.SetPosition(CommonHelper.GetGroundPosition(Vector3.Lerp(way.Start, way.End, part), GROUND_DISTANCE), false);
            return;
        }
        UpdateToPoint(part < 1 ? position : way.End);
        if (way.Forward is { } forward)
            StandAt(way.End, forward);
        else if (part < 1)
            MoveToPoint(way.End, true, false);
    }

    /// <summary>What held him up may be over at once, and who sits down, waves or falls doesn't walk there any more.</summary>
    private void GoOnToRest()
    {
        if (mRest is null)
            return;
        int state = GetCurState();
        if (state is State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR ||
            state is State.STAND or State.EMOJI && !GetBoolValue(ParamConst.B_MOVE))
            ComeToRest();
    }

    /// <summary>Whoever is busy with something else does so afterwards.</summary>
    private void ComeToRest()
    {
        if (mRest is not { } rest)
            return;
        if (IsAboutToAct)
        {
            StopMove();
            return;
        }
        Vector3 way = (rest.Place - position) with { Y = 0 };
        if (!inView)
        {
            BePlaced(rest.Place);
            LookAsAt(rest);
            return;
        }
        switch (GetCurState())
        {
            // Also a gesture, which only a way ends, begins a little before his place if he was still on the way there.
            case State.EMOJI or State.STAND when GetBoolValue(ParamConst.B_EMOJI) && !GetBoolValue(ParamConst.B_MOVE):
            case State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR:
                ForgetOrder();
                if (way.Length() > HALF_STEP)
                    SetPosition(rest.Place);
                break;
            case State.STAND or State.RUN or State.SHOW or State.EMOJI:
                bool isWalking = GetBoolValue(ParamConst.B_MOVE);
                bool isAhead = isWalking && Vector3.Dot(way, forward) > 0;
                if (way.Length() > (isAhead ? MOVED : HALF_STEP))
                {
                    WalkTo(rest);
                    return;
                }
                if (isWalking)
                    StopMove();
                else if (IsStateOn(State.EMOJI))
                    SetCurState(State.STAND);
                break;
            // Who staggers can walk on, as on all pieces of his way before.
            case State.RIGIDITY or State.RigiditySlight when way.Length() > HALF_STEP:
                WalkTo(rest);
                return;
            // The skill that leads him takes him no farther.
            case State.SKILL when mMove is { } move && move.IsMove():
                if (Vector3.Dot(way, forward) > 0)
                    move.MoveToPoint(rest.Place, mEntityData.propertyData.GetFloatProp(PropDefine.speed, true));
                else
                    StopMove();
                return;
            default:
                ForgetOrder();
                return;
        }
        LookAsAt(rest);
    }

    /// <summary>One to walk that still waits would lead him away from there again.</summary>
    private void ForgetOrder() => SetParamValue(ParamConst.B_MOVE, false);

    private void WalkTo((Vector3 Place, Vector3 Forward) rest)
    {
        // Nobody runs on the spot for ever.
        if (mEntityData.propertyData.GetFloatProp(PropDefine.speed, true) <= 0)
        {
            UpdateToPoint(rest.Place);
            LookAsAt(rest);
            return;
        }
        SetOut(rest.Place, true, false);
    }

    private void LookAsAt((Vector3 Place, Vector3 Forward) rest)
    {
        ForgetRest();
        FaceToDirection(rest.Forward, inView, TURN_SPEED);
    }

    /// <summary>Whom nobody sees is there at once, and looks as if he had gone there, which also ends a gesture.</summary>
    private void BePlaced(Vector3 place)
    {
        Vector3 way = (place - position) with { Y = 0 };
        UpdateToPoint(place);
        if (way.Length() >= MOVED)
            LeaveFor(way);
    }

    private void LeaveFor(Vector3 way)
    {
        FaceToDirection(way);
        if (IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
    }
}
