using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Moves the entity to where the server has it. The entity follows each <see cref="ServerMove"/> by walking there. If it
/// is too far from its position on the server, it is placed there at once. A position where the entity has to stop
/// becomes its goal: if something keeps the entity from walking, it continues as soon as it can.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>
    /// An entity with this speed in metres per second may be <see cref="MAX_ALLOW_POSI_DIVIATION"/> metres away from
    /// its position on the server. For other speeds, the allowed distance is in proportion to the speed.
    /// </summary>
    private const float STANDARD_SPEED = 5;
    private const float MAX_ALLOW_POSI_DIVIATION = 4;

    /// <summary>
    /// While a skill moves an entity, it may be this many metres away from its position on the server. If every small
    /// difference were corrected, the entity would stutter.
    /// </summary>
    private const float MAX_SKILL_DEVIATION = 0.8f;

    /// <summary>
    /// Entities walk this many seconds past the server's target, so that they don't stop before the next move comes.
    /// </summary>
    private const float LOOKAHEAD_TIME = 0.1f;
    /// <summary>
    /// A running entity may receive its stop up to this many seconds too late. Players send their movement 0.2 seconds
    /// in advance, and entities also walk past their target.
    /// </summary>
    private const float OVERSHOOT_TIME = 0.2f + LOOKAHEAD_TIME;

    /// <summary>An entity that is more than this many metres behind its server position speeds up.</summary>
    private const float MAX_LAG = 0.2f;
    /// <summary>The speed factor of an entity that is behind its position on the server.</summary>
    private const float CATCH_UP_FACTOR = 1.15f;

    /// <summary>A standing entity doesn't start to walk if its goal is nearer than this, in metres.</summary>
    private const float GOAL_TOLERANCE = 0.4f;
    /// <summary>Distances below this, in metres, are too small to walk or turn for.</summary>
    private const float MIN_MOVE = 0.05f;

    /// <summary>The position that the entity has to reach.</summary>
    /// <param name="Forward">The direction in which the entity looks there.</param>
    /// <param name="ArrivalTime">
    /// An entity that is out of view arrives at this time, as <see cref="Time.RealNow"/> counts it. 0 to arrive at
    /// once.
    /// </param>
    private readonly record struct Goal(Vector3 Position, Vector3 Forward, double ArrivalTime = 0);

    /// <summary>The current goal. Null once the entity has reached it.</summary>
    private Goal? mGoal;

    /// <summary>
    /// The last speed from the server as a boxed number. It rarely changes, so most moves don't need a new object.
    /// </summary>
    private object mServerSpeed = 0f;

    /// <summary>
    /// A factor for the speed of walks to a point. It is above 1 while the entity has to catch up with its position on
    /// the server.
    /// </summary>
    protected float mSpeedFactor = 1;

    // Moves from the server.

    /// <summary>Moves the entity along with its position on the server, which is contained in the move.</summary>
    public void FollowServer(in ServerMove move)
    {
        if (MathHelper.Vector3EqualNoY(position, move.Target))
        {
            // The hero keeps its speed, as in SetServerSpeed.
            if (!scene.IsHero(id))
                mEntityData.propertyData.SetProp(PropDefine.speed, 0);
            // The entity is at its target, but may be about to walk on. Its goal brings it back.
            SetGoal(move.Target, move.Forward ?? mEntityData.coreData.forward);
            return;
        }
        if (!inView)
        {
            FollowServerOutOfView(move);
            return;
        }
        mSpeedFactor = IsBehindServer(move) ? CATCH_UP_FACTOR : 1;
        if (move.IsStop)
            WalkToTargetAndStop(move);
        else
            WalkPastTarget(move);
    }

    /// <summary>
    /// Moves the entity while it is out of view, without regard to obstacles. It reaches the target after the time that
    /// the walk would take. If it comes into view earlier, it walks the rest of the way.
    /// </summary>
    private void FollowServerOutOfView(in ServerMove move)
    {
        MoveInstantlyTo(move.Position);
        Vector3 offset = (move.Target - move.Position) with { Y = 0 };
        if (offset.Length() >= MIN_MOVE)
            FaceWalkDirection(offset);
        double arrivalTime = move.Speed > 0 ? Time.RealNow + offset.Length() / move.Speed : 0;
        mGoal = new(move.Target, move.Forward ?? forward, arrivalTime);
        SetServerSpeed(move.Speed);
    }

    /// <summary>Returns whether the entity is behind its position on the server, on its way to the target.</summary>
    private bool IsBehindServer(in ServerMove move)
    {
        Vector3 direction = Vectors.NormalizeOrZero((move.Target - position) with { Y = 0 });
        return Vector3.Dot(move.Position - position, direction) > MAX_LAG;
    }

    /// <summary>Makes the entity walk to the target and stop there.</summary>
    private void WalkToTargetAndStop(in ServerMove move)
    {
        if (move.Forward is null && HasJustPassed(move.Target, move.Speed))
        {
            // The entity has run slightly too far, because the stop came late. It stays here, because turning around
            // for such a short distance would look odd.
            Stay();
            return;
        }
        // Without a direction from the server, the entity keeps the direction in which it walks to the target.
        Vector3 direction = move.Forward ?? move.Target - position;
        float speed = move.Speed;
        // The server sends a speed of 0 for an entity that was stunned while walking. Here the entity may still have to
        // walk a short distance, so it keeps its own speed.
        if (move.Forward is not null && speed == 0)
            speed = Speed;

        SetServerSpeed(speed);
        CorrectPosition(move.Position, GetMaxDeviation(speed));
        SetGoal(move.Target, direction);
    }

    /// <summary>
    /// Returns whether the entity is running and has passed the position of a stop by a short distance. The method checks the
    /// direction to the entity's own target, because an entity that has just started may still face another way.
    /// </summary>
    private bool HasJustPassed(Vector3 stop, float speed)
    {
        bool isStopBehind = Vector3.Dot(stop - position, mMoveData.targetPos - position) < 0;
        float distance = Vector3.Distance(position with { Y = stop.Y }, stop);
        return IsStateOn(State.RUN) && isStopBehind && distance <= speed * OVERSHOOT_TIME;
    }

    /// <summary>Makes the entity walk to the target and a little further.</summary>
    private void WalkPastTarget(in ServerMove move)
    {
        Vector3 target = move.Target;
        // Walk a little past the target, so that the entity doesn't stop before the next move comes.
        if (!move.HasArrived)
            target += Vector3.Normalize(target - move.Position) * move.Speed * LOOKAHEAD_TIME;

        SetServerSpeed(move.Speed);
        if (move.IsSkilling)
        {
            // During a skill, the entity moves without a change of its state.
            CorrectPosition(move.Position, MAX_SKILL_DEVIATION);
            mEntityData.moveHandler.SetTaget(target, move.Speed * mSpeedFactor);
        }
        else
        {
            CorrectPosition(move.Position, GetMaxDeviation(move.Speed));
            MoveToPoint(target, isForce: true, isIngroneObstruct: false);
        }
    }

    /// <summary>
    /// Sets the entity's speed. The hero keeps its speed when it stops, because the player moves it and may walk on.
    /// </summary>
    private void SetServerSpeed(float speed)
    {
        // The player moves the hero and may let it walk on, so the hero keeps its speed.
        if (speed <= 0 && scene.IsHero(id))
            return;
        PropData props = mEntityData.propertyData;
        // The server's speed already includes the changes by buffs.
        props.ClearVar(PropDefine.speed);
        // A property stores its value as an object. Use the old object again if the speed hasn't changed, to save memory.
        if ((float)mServerSpeed != speed)
            mServerSpeed = speed;
        props.SetProp(PropDefine.speed, mServerSpeed);
    }

    /// <summary>
    /// Returns how many metres an entity with this speed may be away from its position on the server.
    /// </summary>
    private static float GetMaxDeviation(float speed) =>
        // A negative result would place the entity at its position on the server at every move.
        speed < 0 ? MAX_ALLOW_POSI_DIVIATION : MAX_ALLOW_POSI_DIVIATION * speed / STANDARD_SPEED;

    /// <summary>
    /// Places the entity at its position on the server if it is too far away from there. Ignores the height, which
    /// depends on the ground.
    /// </summary>
    private void CorrectPosition(Vector3 serverPosition, float maxDeviation)
    {
        if (Vector3.Distance(position with { Y = serverPosition.Y }, serverPosition) > maxDeviation)
            position = serverPosition;
    }

    // The goal.

    /// <summary>
    /// Makes the entity walk to a position and then face a direction, as soon as its current action allows it.
    /// </summary>
    public void SetGoal(Vector3 target, Vector3 forward)
    {
        mGoal = new(target, forward);
        MoveToGoal();
    }

    /// <summary>
    /// Stores the end of a roll or throw as the goal, so that the entity walks there if the movement is interrupted. If
    /// a wall is in the way, the goal is in front of the wall. An entity that the client controls needs no goal: it
    /// continues from wherever the movement ends.
    /// </summary>
    protected void SetForcedMoveGoal(Vector3 target, Vector3 forward)
    {
        if (IsMovedByServer)
            mGoal = new(mMove?.GetReachablePoint(target) ?? target, forward);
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

    /// <summary>Stops the entity at its current position and cancels its goal.</summary>
    public void Stay()
    {
        ClearGoal();
        StopMove();
    }

    /// <summary>
    /// Continues the movement to the goal, unless the entity is already running. Called in each frame, because whatever
    /// has stopped the entity may be over now.
    /// </summary>
    private void ResumeGoal()
    {
        if (!inView || IsStandingStill || IsUnableToWalk)
            MoveToGoal();
    }

    /// <summary>True if the entity stands and has no order to walk.</summary>
    private bool IsStandingStill =>
        GetCurState() is State.STAND or State.EMOJI && !GetBoolValue(ParamConst.B_MOVE);

    /// <summary>
    /// True if the entity is sitting, collecting, dancing or waving, or is dead. It doesn't walk then.
    /// </summary>
    private bool IsUnableToWalk => GetCurState() switch
    {
        State.MEDITATION or State.COLLECT or State.DANCEID or State.DIE or State.DISAPPEAR => true,
        State.STAND or State.EMOJI => GetBoolValue(ParamConst.B_EMOJI) && !GetBoolValue(ParamConst.B_MOVE),
        _ => false,
    };

    public virtual bool HasPendingAction => false;

    /// <summary>Moves the entity towards its goal, unless it is about to do something else first.</summary>
    private void MoveToGoal()
    {
        if (mGoal is not { } goal || HasPendingAction)
            return;
        if (!inView)
        {
            MoveToGoalOutOfView(goal);
            return;
        }
        Vector3 offset = (goal.Position - position) with { Y = 0 };
        if (IsUnableToWalk)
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
                WalkToOrFinishGoal(goal, offset);
                break;
            // The entity is staggering. It can still walk to its goal.
            case State.RIGIDITY or State.RigiditySlight when offset.Length() > GOAL_TOLERANCE:
                WalkToGoal(goal);
                break;
            // The skill moves the entity. Let it move as far as the goal, but not past it.
            case State.SKILL when mMove is { } move && move.IsMove():
                if (Vector3.Dot(offset, forward) > 0)
                    move.MoveToPoint(goal.Position, Speed);
                else
                    StopMove();
                break;
            // The entity can't walk now. It keeps its goal for later.
            default:
                CancelMoveRequest();
                break;
        }
    }

    /// <summary>Makes the entity walk to its goal, or stops it if it is close enough.</summary>
    private void WalkToOrFinishGoal(in Goal goal, Vector3 offset)
    {
        bool isWalking = GetBoolValue(ParamConst.B_MOVE);
        bool isWalkingToGoal = isWalking && Vector3.Dot(offset, forward) > 0;
        // A standing entity doesn't start to walk for a short distance, but an entity that is already walking goes all the way.
        float tolerance = isWalkingToGoal ? MIN_MOVE : GOAL_TOLERANCE;
        if (offset.Length() > tolerance)
        {
            WalkToGoal(goal);
            return;
        }
        if (isWalking)
            StopMove();
        else if (IsStateOn(State.EMOJI))
            SetCurState(State.STAND);
        FinishGoal(goal);
    }

    /// <summary>
    /// Slides an entity that is out of view to its goal, so that it arrives when it would have arrived on foot.
    /// </summary>
    private void MoveToGoalOutOfView(in Goal goal)
    {
        double remaining = goal.ArrivalTime - Time.RealNow;
        if (remaining > 0)
        {
            // This frame's part of the time that was still left at the last frame.
            float part = (float)(Time.RealDelta / (remaining + Time.RealDelta));
            Vector3 next = Vector3.Lerp(position, goal.Position, part);
            mModel.SetPosition(CommonHelper.GetGroundPosition(next, MAX_GROUND_DISTANCE), isWorld: false);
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
        if (Speed <= 0)
        {
            UpdateToPoint(goal.Position);
            FinishGoal(goal);
            return;
        }
        StartMove(goal.Position, isForce: true, ignoresObstacles: false);
    }

    /// <summary>Clears the goal that the entity has reached, and turns the entity to the goal's direction.</summary>
    private void FinishGoal(in Goal goal)
    {
        ClearGoal();
        FaceToDirection(goal.Forward, inView, TURN_SPEED);
    }

    /// <summary>
    /// Moves an entity that is out of view to a position at once, and turns it as if it had walked there. This also ends a
    /// gesture.
    /// </summary>
    private void MoveInstantlyTo(Vector3 target)
    {
        Vector3 offset = (target - position) with { Y = 0 };
        UpdateToPoint(target);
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
