using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Where it is to be: one place, which each order replaces. Whatever stops it on its way there only puts that off, and what went
/// astray is put right, but nobody turns round for half a step.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>Metres by which it may stand beside its place.</summary>
    private const float HALF_STEP = 0.4f;
    /// <summary>Who is moved by less hasn't gone anywhere.</summary>
    private const float MOVED = 0.05f;

    /// <param name="Forward">How it looks there; null where it only passes.</param>
    /// <param name="Start">From there it is on its way while nobody sees it, since then by real time.</param>
    private readonly record struct Goal(Vector3 Place, Vector3? Forward, Vector3 Start = default, double Began = 0, float Seconds = 0)
    {
        /// <summary>From 0 to 1.</summary>
        public float Passed => Seconds > 0 ? Math.Min(1, (float)(Time.RealNow - Began) / Seconds) : 1;
    }

    /// <summary>Null once it is there.</summary>
    private Goal? mGoal;

    /// <summary>By so much faster than its speed it walks.</summary>
    protected float mHaste = 1;

    public void Hurry(float haste) => mHaste = haste;

    public void StandAt(Vector3 place, Vector3 forward)
    {
        mGoal = new(place, forward);
        ComeToRest();
    }

    public virtual bool IsAboutToAct => false;

    /// <summary>
    /// A roll or a throw is to take him there, or to the first wall, behind which he doesn't go on foot either. However it ends, that
    /// is where others have him.
    /// </summary>
    protected void Expect(Vector3 place, Vector3 forward) => mGoal = new(mMove?.Reach(place) ?? place, forward);

    /// <summary>A way, a blow, a roll, a throw, a jump or another place: he doesn't go there any more.</summary>
    protected void ForgetRest() => mGoal = null;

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
        mGoal = new(end, forward, start, Time.RealNow, way.Length() / speed);
        return true;
    }

    /// <summary>What held him up may be over at once, and who sits down, waves or falls doesn't walk there any more.</summary>
    private void GoOn()
    {
        if (mGoal is not { } goal)
            return;
        if (goal.Seconds > 0)
        {
            Pass(goal);
            return;
        }
        int state = GetCurState();
        if (state is State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR ||
            state is State.STAND or State.EMOJI && !GetBoolValue(ParamConst.B_MOVE))
            ComeToRest();
    }

    /// <summary>Once it is seen, it walks.</summary>
    private void Pass(in Goal goal)
    {
        if (goal.Passed < 1 && !inView)
        {
            Vector3 place = Vector3.Lerp(goal.Start, goal.Place, goal.Passed);
            mModel.SetPosition(CommonHelper.GetGroundPosition(place, GROUND_DISTANCE), false);
            return;
        }
        UpdateToPoint(goal.Passed < 1 ? position : goal.Place);
        if (goal.Forward is { } forward)
            StandAt(goal.Place, forward);
        else if (goal.Passed < 1)
            MoveToPoint(goal.Place, true, false);
    }

    /// <summary>Whoever is busy with something else does so afterwards.</summary>
    private void ComeToRest()
    {
        if (mGoal is not { Seconds: 0 } goal)
            return;
        if (IsAboutToAct)
        {
            StopMove();
            return;
        }
        Vector3 way = (goal.Place - position) with { Y = 0 };
        if (!inView)
        {
            BePlaced(goal.Place);
            LookAsAt(goal);
            return;
        }
        switch (GetCurState())
        {
            // Also a gesture, which only a way ends, begins a little before his place if he was still on the way there.
            case State.EMOJI or State.STAND when GetBoolValue(ParamConst.B_EMOJI) && !GetBoolValue(ParamConst.B_MOVE):
            case State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR:
                ForgetOrder();
                StopMoveTween();
                if (way.Length() > HALF_STEP)
                    SetPosition(goal.Place);
                break;
            case State.STAND or State.RUN or State.SHOW or State.EMOJI:
                bool isWalking = GetBoolValue(ParamConst.B_MOVE);
                bool isAhead = isWalking && Vector3.Dot(way, forward) > 0;
                if (way.Length() > (isAhead ? MOVED : HALF_STEP))
                {
                    WalkTo(goal);
                    return;
                }
                if (isWalking)
                    StopMove();
                else if (IsStateOn(State.EMOJI))
                    SetCurState(State.STAND);
                break;
            // Who staggers can walk on, as on all pieces of his way before.
            case State.RIGIDITY or State.RigiditySlight when way.Length() > HALF_STEP:
                WalkTo(goal);
                return;
            // The skill that leads him takes him no farther.
            case State.SKILL when mMove is { } move && move.IsMove():
                if (Vector3.Dot(way, forward) > 0)
                    move.MoveToPoint(goal.Place, mEntityData.propertyData.GetFloatProp(PropDefine.speed, true));
                else
                    StopMove();
                return;
            default:
                ForgetOrder();
                return;
        }
        LookAsAt(goal);
    }

    /// <summary>One to walk that still waits would lead him away from there again.</summary>
    private void ForgetOrder() => SetParamValue(ParamConst.B_MOVE, false);

    private void WalkTo(in Goal goal)
    {
        // Nobody runs on the spot for ever.
        if (mEntityData.propertyData.GetFloatProp(PropDefine.speed, true) <= 0)
        {
            UpdateToPoint(goal.Place);
            LookAsAt(goal);
            return;
        }
        SetOut(goal.Place, true, false);
    }

    private void LookAsAt(in Goal goal)
    {
        ForgetRest();
        if (goal.Forward is { } direction)
            FaceToDirection(direction, inView, TURN_SPEED);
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
