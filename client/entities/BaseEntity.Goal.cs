using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// The goal: the place that the entity has to reach. Each new order replaces the goal. If something stops the entity on
/// its way, it continues afterwards. An entity that stands close to its goal doesn't move.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>A standing entity doesn't start to walk if its goal is nearer than this, in metres.</summary>
    private const float GOAL_TOLERANCE = 0.4f;
    /// <summary>Distances below this, in metres, are too small to walk or turn for.</summary>
    private const float MIN_MOVE = 0.05f;

    /// <summary>The place where the entity has to be.</summary>
    /// <param name="Forward">The direction in which the entity looks there.</param>
    /// <param name="ArrivalTime">
    /// An entity that is out of view arrives at this time, as <see cref="Time.RealNow"/> counts it. 0 to arrive at
    /// once.
    /// </param>
    private readonly record struct Goal(Vector3 Position, Vector3 Forward, double ArrivalTime = 0);

    /// <summary>The current goal. Null once the entity has reached it.</summary>
    private Goal? mGoal;

    /// <summary>
    /// A factor for the speed of walks to a point. It is above 1 while the entity has to catch up with its position on
    /// the server.
    /// </summary>
    protected float mSpeedFactor = 1;

    public void SetSpeedFactor(float factor) => mSpeedFactor = factor;

    public void SetGoal(Vector3 place, Vector3 forward)
    {
        mGoal = new(place, forward);
        MoveToGoal();
    }

    public virtual bool HasPendingAction => false;

    /// <summary>
    /// Stores the end of a roll or throw as the goal, so that the entity walks there if the movement is interrupted. If
    /// a wall is in the way, the goal is in front of the wall. An entity that the client controls needs no goal: it
    /// continues from wherever the movement ends.
    /// </summary>
    protected void SetForcedMoveGoal(Vector3 place, Vector3 forward)
    {
        if (IsMovedByServer)
            mGoal = new(mMove?.GetReachablePoint(place) ?? place, forward);
        else
            mGoal = null;
    }

    /// <summary>
    /// True if the server decides where the entity is. The client decides this for the hero and reports it to the
    /// server.
    /// </summary>
    protected virtual bool IsMovedByServer => mIsNetwork;

    /// <summary>
    /// Cancels the goal, because the entity has received another order or has been placed somewhere else.
    /// </summary>
    protected void ClearGoal() => mGoal = null;

    /// <summary>
    /// Returns whether the entity is running and has already passed this position. The method checks the direction to
    /// the entity's target, because an entity that has just started may still face another way.
    /// </summary>
    public bool HasPassed(Vector3 place) =>
        IsStateOn(State.RUN) && Vector3.Dot(place - position, mMoveData.targetPos - position) < 0;

    public void Stay()
    {
        ClearGoal();
        StopMove();
    }

    public bool TryMoveUnseen(Vector3 start, Vector3 end, float speed, Vector3? forward)
    {
        if (inView)
            return false;
        MoveInstantlyTo(start);
        Vector3 offset = (end - start) with { Y = 0 };
        if (offset.Length() >= MIN_MOVE)
            FaceWalkDirection(offset);
        mGoal = new(end, forward ?? this.forward, speed > 0 ? Time.RealNow + offset.Length() / speed : 0);
        return true;
    }

    /// <summary>
    /// Continues the movement to the goal, unless the entity is already running. Called in each frame, because whatever
    /// has stopped the entity may be over now.
    /// </summary>
    private void ResumeGoal()
    {
        if (!inView || GetCurState() is State.STAND or State.EMOJI && !GetBoolValue(ParamConst.B_MOVE) || IsStationary)
            MoveToGoal();
    }

    /// <summary>
    /// True if the entity is sitting, collecting, dancing or waving, or is dead, and therefore won't walk.
    /// </summary>
    private bool IsStationary => GetCurState() switch
    {
        State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR => true,
        State.STAND or State.EMOJI => GetBoolValue(ParamConst.B_EMOJI) && !GetBoolValue(ParamConst.B_MOVE),
        _ => false,
    };

    /// <summary>Moves the entity towards its goal, unless it is about to do something else first.</summary>
    private void MoveToGoal()
    {
        if (mGoal is not { } goal || HasPendingAction)
            return;
        if (!inView)
        {
            MoveToGoalUnseen(goal);
            return;
        }
        Vector3 offset = (goal.Position - position) with { Y = 0 };
        if (IsStationary)
        {
            CancelMoveRequest();
            StopMoveTween();
            if (offset.Length() > GOAL_TOLERANCE)
                SetPosition(goal.Position);
            FinishGoal(goal);
            return;
        }
        switch (GetCurState())
        {
            case State.STAND or State.RUN or State.SHOW or State.EMOJI:
                bool isWalking = GetBoolValue(ParamConst.B_MOVE);
                bool isAhead = isWalking && Vector3.Dot(offset, forward) > 0;
                if (offset.Length() > (isAhead ? MIN_MOVE : GOAL_TOLERANCE))
                {
                    WalkToGoal(goal);
                    return;
                }
                if (isWalking)
                    StopMove();
                else if (IsStateOn(State.EMOJI))
                    SetCurState(State.STAND);
                break;
            // The entity is staggering. It can still walk to its goal.
            case State.RIGIDITY or State.RigiditySlight when offset.Length() > GOAL_TOLERANCE:
                WalkToGoal(goal);
                return;
            // The skill moves the entity. Let it move as far as the goal, but not past it.
            case State.SKILL when mMove is { } move && move.IsMove():
                if (Vector3.Dot(offset, forward) > 0)
                    move.MoveToPoint(goal.Position, mEntityData.propertyData.GetFloatProp(PropDefine.speed, true));
                else
                    StopMove();
                return;
            default:
                CancelMoveRequest();
                return;
        }
        FinishGoal(goal);
    }

    /// <summary>
    /// Slides an entity that is out of view to its goal, so that it arrives when it would have arrived on foot.
    /// </summary>
    private void MoveToGoalUnseen(in Goal goal)
    {
        double left = goal.ArrivalTime - Time.RealNow;
        if (left > 0)
        {
            Vector3 place = Vector3.Lerp(position, goal.Position, (float)(Time.RealDelta / (left + Time.RealDelta)));
            mModel.SetPosition(CommonHelper.GetGroundPosition(place, MAX_GROUND_DISTANCE), false);
            return;
        }
        MoveInstantlyTo(goal.Position);
        FinishGoal(goal);
    }

    /// <summary>
    /// Cancels an order to walk that hasn't started yet, because it would lead the entity away from its goal.
    /// </summary>
    private void CancelMoveRequest() => SetParamValue(ParamConst.B_MOVE, false);

    private void WalkToGoal(in Goal goal)
    {
        // Without speed the entity would never arrive, so place it there at once.
        if (mEntityData.propertyData.GetFloatProp(PropDefine.speed, true) <= 0)
        {
            UpdateToPoint(goal.Position);
            FinishGoal(goal);
            return;
        }
        StartMove(goal.Position, true, false);
    }

    /// <summary>Clears the goal that the entity has reached, and turns the entity to the goal's direction.</summary>
    private void FinishGoal(in Goal goal)
    {
        ClearGoal();
        FaceToDirection(goal.Forward, inView, TURN_SPEED);
    }

    /// <summary>
    /// Moves an entity that is out of view to a place at once, and turns it as if it had walked there. This also ends a
    /// gesture.
    /// </summary>
    private void MoveInstantlyTo(Vector3 place)
    {
        Vector3 offset = (place - position) with { Y = 0 };
        UpdateToPoint(place);
        if (offset.Length() >= MIN_MOVE)
            FaceWalkDirection(offset);
    }

    /// <summary>Turns the entity as if it was walking in this direction, which also ends a gesture.</summary>
    private void FaceWalkDirection(Vector3 direction)
    {
        FaceToDirection(direction);
        if (IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
    }
}
