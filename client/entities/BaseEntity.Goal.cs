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

    /// <param name="Forward">How it looks there.</param>
    /// <param name="Due">The real time at which it is there if nobody sees it.</param>
    private readonly record struct Goal(Vector3 Place, Vector3 Forward, double Due = 0);

    /// <summary>Null once it is there.</summary>
    private Goal? mGoal;

    /// <summary>By so much faster than its speed it walks.</summary>
    protected float mHaste = 1;

    public void Hurry(float haste) => mHaste = haste;

    public void StandAt(Vector3 place, Vector3 forward)
    {
        mGoal = new(place, forward);
        GoToGoal();
    }

    public virtual bool IsAboutToAct => false;

    /// <summary>
    /// A roll or a throw takes it there, or to the first wall, behind which it doesn't go on foot either. However that ends, there it
    /// is to be. Whom the client leads goes on from wherever he is then.
    /// </summary>
    protected void BeTakenTo(Vector3 place, Vector3 forward) => mGoal = IsMovedByServer ? new(mMove?.Reach(place) ?? place, forward) : null;

    /// <summary>The server says where it is. The hero tells the server.</summary>
    protected virtual bool IsMovedByServer => mIsNetwork;

    /// <summary>A way, a blow, a jump or another place: it doesn't go there any more.</summary>
    protected void ForgetGoal() => mGoal = null;

    /// <summary>Who has just set out may still look elsewhere.</summary>
    public bool HasPassed(Vector3 place) =>
        IsStateOn(State.RUN) && Vector3.Dot(place - position, mMoveData.targetPos - position) < 0;

    public void Stay()
    {
        ForgetGoal();
        StopMove();
    }

    public bool TryPass(Vector3 start, Vector3 end, float speed, Vector3? forward)
    {
        if (inView)
            return false;
        BePlaced(start);
        Vector3 way = (end - start) with { Y = 0 };
        if (way.Length() >= MOVED)
            LeaveFor(way);
        mGoal = new(end, forward ?? this.forward, speed > 0 ? Time.RealNow + way.Length() / speed : 0);
        return true;
    }

    /// <summary>In each frame, for what held him up may be over. Who runs there is left alone.</summary>
    private void GoOn()
    {
        if (!inView || GetCurState() is State.STAND or State.EMOJI && !GetBoolValue(ParamConst.B_MOVE) || IsSettled)
            GoToGoal();
    }

    /// <summary>He sits, waves or lies there, and doesn't walk any more.</summary>
    private bool IsSettled => GetCurState() switch
    {
        State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR => true,
        State.STAND or State.EMOJI => GetBoolValue(ParamConst.B_EMOJI) && !GetBoolValue(ParamConst.B_MOVE),
        _ => false,
    };

    /// <summary>Whoever is busy with something else does so afterwards.</summary>
    private void GoToGoal()
    {
        if (mGoal is not { } goal || IsAboutToAct)
            return;
        if (!inView)
        {
            Pass(goal);
            return;
        }
        Vector3 way = (goal.Place - position) with { Y = 0 };
        if (IsSettled)
        {
            ForgetOrder();
            StopMoveTween();
            if (way.Length() > HALF_STEP)
                SetPosition(goal.Place);
            Arrive(goal);
            return;
        }
        switch (GetCurState())
        {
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
        Arrive(goal);
    }

    /// <summary>Nobody sees how he gets there.</summary>
    private void Pass(in Goal goal)
    {
        double left = goal.Due - Time.RealNow;
        if (left > 0)
        {
            Vector3 place = Vector3.Lerp(position, goal.Place, (float)(Time.RealDelta / (left + Time.RealDelta)));
            mModel.SetPosition(CommonHelper.GetGroundPosition(place, GROUND_DISTANCE), false);
            return;
        }
        BePlaced(goal.Place);
        Arrive(goal);
    }

    /// <summary>One to walk that still waits would lead him away from there again.</summary>
    private void ForgetOrder() => SetParamValue(ParamConst.B_MOVE, false);

    private void WalkTo(in Goal goal)
    {
        // Nobody runs on the spot for ever.
        if (mEntityData.propertyData.GetFloatProp(PropDefine.speed, true) <= 0)
        {
            UpdateToPoint(goal.Place);
            Arrive(goal);
            return;
        }
        SetOut(goal.Place, true, false);
    }

    private void Arrive(in Goal goal)
    {
        ForgetGoal();
        FaceToDirection(goal.Forward, inView, TURN_SPEED);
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
