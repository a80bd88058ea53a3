using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// The movement of the entity. An order to walk waits until the state machine lets the entity run. Orders from the
/// entity's data are carried out at once. An entity can walk over the ground, move in a straight line through
/// obstacles, or be thrown. If it is out of view, it is placed at its target at once.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>
    /// An entity turns gradually if the angle is smaller than this, in degrees, and at once otherwise.
    /// </summary>
    private const float MAX_SMOOTH_TURN = 45;
    /// <summary>Degrees per second for turns to a target or goal.</summary>
    private const float TURN_SPEED = 500;
    /// <summary>Degrees per second for turns that the entity's data requests.</summary>
    private const float DATA_TURN_SPEED = 800;
    /// <summary>Seconds that a movement in a straight line takes if the entity's data requests it.</summary>
    private const float DATA_MOVE_TIME = 0.1f;
    /// <summary>
    /// An entity is placed on the ground if the ground is at most this many metres away from the entity's new position.
    /// Otherwise the new position is used as it is.
    /// </summary>
    private const float MAX_GROUND_DISTANCE = 10;

    protected MoveData mMoveData;
    /// <summary>Moves the entity to the target of an order, in a straight line through obstacles.</summary>
    private PositionTween? mMoveTween;
    /// <summary>Moves the entity during a hit, a roll or a motion.</summary>
    private PositionTween? mPosTween;
    /// <summary>The end of the movement by <see cref="mPosTween"/>.</summary>
    private Vector3 mTweenEndPos;

    /// <summary>An order to move.</summary>
    protected record struct MoveData
    {
        public MoveType moveType;
        public Vector3 moveDir;
        public Vector3 targetPos;
        /// <summary>True if the entity faces the direction in which it moves.</summary>
        public bool faceOn;
    }

    // Orders to move.

    /// <param name="isForce">True to walk even if the current action forbids it.</param>
    /// <param name="isIngroneObstruct">True to move there in a straight line, through obstacles.</param>
    public virtual void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClearGoal();
        if (inView)
            StartMove(targetPos, isForce, ignoresObstacles: isIngroneObstruct);
        else
            MoveInstantlyTo(targetPos);
    }

    /// <summary>
    /// Stores an order to walk. A running entity carries it out at once, others when the state machine lets them run.
    /// </summary>
    private void StartMove(Vector3 targetPos, bool isForce, bool ignoresObstacles)
    {
        if (!CanMove(isForce) || MathHelper.Vector3EqualNoY(position, targetPos))
            return;
        mMoveData.moveType = ignoresObstacles ? MoveType.Tween : MoveType.POINT;
        if (isForce)
            SetParamValue(ParamConst.B_LOCK_MOVE, false);
        SetParamValue(ParamConst.B_MOVE, true);
        mMoveData.targetPos = targetPos;
        // Other entities start to move when they enter the state RUN.
        if (IsStateOn(State.RUN))
            OnMoveHandler();
    }

    /// <param name="targetPosi">Where the movement ends, or zero if it doesn't end by itself.</param>
    /// <param name="faceOn">True to face the direction of the movement.</param>
    public virtual void MoveToDir(Vector3 moveDir, Vector3 targetPosi, bool faceOn)
    {
        if (!CanMove(isForce: false))
            return;
        ClearGoal();
        SetParamValue(ParamConst.B_MOVE, true);
        mMoveData = new() { moveType = MoveType.DIR, moveDir = moveDir, targetPos = targetPosi, faceOn = faceOn };
        // Other entities start to move when they enter the state RUN.
        if (IsStateOn(State.RUN))
            OnMoveHandler();
    }

    public virtual void StopMove()
    {
        mMove?.StopMove();
        mMoveTween?.Destroy();
        SetParamValue(ParamConst.B_MOVE, false);
        // The data ignores an order that repeats the last one. Reset it, so that the same order can move the entity
        // again.
        mEntityData?.moveHandler.ResetTarget();
    }

    public virtual bool CanMove(bool isForce) => isForce || !GetBoolValue(ParamConst.B_LOCK_MOVE);
    public virtual bool CanReach(Vector3 target) => mMove is not null && mMove.CanReach(target);

    /// <summary>Carries out the waiting order to move. Called when the state machine lets the entity run.</summary>
    protected virtual void OnMoveHandler()
    {
        StopRotationAnim();
        StopMoveTween();
        float speed = Speed;
        switch (mMoveData.moveType)
        {
            case MoveType.POINT:
                // Entities that follow the server walk to points. The factor lets them catch up with it.
                mMove?.MoveToPoint(mMoveData.targetPos, speed * mSpeedFactor);
                break;
            case MoveType.DIR:
                mMove?.MoveToDir(mMoveData.moveDir, speed, mMoveData.targetPos);
                if (!mMoveData.faceOn)
                    break;
                bool isSmooth = Angles.GetAngle(forward, mMoveData.moveDir) < MAX_SMOOTH_TURN;
                FaceToDirection(mMoveData.moveDir, isSmooth, TURN_SPEED);
                break;
            default:
                MoveStraight(speed);
                break;
        }
    }

    /// <summary>
    /// Plays the motion for walking or running, depending on the speed. This version is for monsters and NPCs.
    /// </summary>
    protected void PlayRunMotion() => PlayRunMotion(ConfigHelper.GetParamConfig()?.GetFloat("monsterQuickRunSpeed") ?? 0);

    /// <param name="quickSpeed">The speed from which the entity runs.</param>
    protected void PlayRunMotion(float quickSpeed)
    {
        if (mStateMotion is not [var walkMotion, var runMotion, ..] || GetPlayableSpecialMotion(GetCurState()) is not null)
            return;
        string wanted = Speed >= quickSpeed ? runMotion : walkMotion;
        // The model may have only one of the two motions. Compare with that one, or each order would start it again.
        wanted = GetFixMotion(wanted) ?? wanted;
        if (mAnimation.motionName != wanted)
            PlayMotion(wanted, isFix: true);
    }

    protected virtual void OnMovePointEnd(long value)
    {
        StopMove();
        if (mGoal is { } goal)
            FinishGoal(goal);
    }

    protected virtual void OnMoveDirEnd(long value) => StopMove();

    /// <summary>Moves the entity straight to its target. Without speed the entity is placed there at once.</summary>
    private void MoveStraight(float speed)
    {
        float distance = Vector3.Distance(position, mMoveData.targetPos);
        if (speed > 0 && distance > 0)
        {
            FaceToPoint(mMoveData.targetPos);
            OnMovePosNoObstruct(mMoveData.targetPos, distance / speed);
        }
        else
            UpdateToPoint(mMoveData.targetPos);
    }

    // Orders from the entity's data.

    protected virtual void OnMove(KxData data)
    {
        if (data is not MoveHandler order)
            return;
        switch (order.moveType)
        {
            case MoveType.DIR when order.moveDir == Vector3.Zero:
                StopMove();
                break;
            // The entity can't move now. Reset the order, so that the data doesn't ignore it when it is repeated.
            case MoveType.POINT or MoveType.DIR when !CanMove(isForce: true):
                order.ResetTarget();
                break;
            // MoveToDir moves the entity to the point without turning it.
            case MoveType.POINT when !order.isFaceOn:
                mMove?.MoveToDir(order.targetPos - position, order.moveSpeed, order.targetPos);
                break;
            case MoveType.POINT:
                mMove?.MoveToPoint(order.targetPos, order.moveSpeed);
                break;
            case MoveType.DIR:
                if (order.isFaceOn)
                    FaceToDirection(order.moveDir);
                mMove?.MoveToDir(order.moveDir, order.moveSpeed, Vector3.Zero);
                break;
            case MoveType.Tween:
                OnTweenPos(order.targetPos, DATA_MOVE_TIME, EaseType.Linear, dropTweenHeight: 0);
                break;
        }
    }

    protected virtual void OnRotateChange(KxData data)
    {
        if (data is RotateHandler order)
            SetRotation(order.rotation, isAnim: true, DATA_TURN_SPEED);
    }

    protected virtual void OnFly(KxData data)
    {
        if (data is not FlyHandler order)
            return;
        Stay();
        StopMoveTween();
        OnTweenPos(order.pos, order.duration, EaseType.OutQuad, dropTweenHeight: 0);
    }

    // Positions.

    /// <summary>
    /// Moves the entity by one step over the ground. The step ends early if a wall is in the way. An entity that can't
    /// walk is placed at the position.
    /// </summary>
    /// <returns>True if the entity has reached the position.</returns>
    protected virtual bool SetPosition(Vector3 pos)
    {
        if (mEntityData is null)
            return false;
        if (MathHelper.Vector3Equal(position, pos))
            return true;
        bool canWalk = mMove is not null && mMove.UpdateNextPosition(pos);
        if (!canWalk)
        {
            // No wall stops such an entity, so it always reaches the position.
            mModel.SetPosition(pos, isWorld: false);
            return true;
        }
        // The step may have ended early at a wall.
        Vector3 next = mMove!.GetNextPosition();
        mModel.SetPosition(next, isWorld: false);
        return MathHelper.Vector3EqualNoY(next, pos);
    }

    /// <summary>Places the entity on the ground at this point and stops its movement.</summary>
    public virtual void UpdateToPoint(Vector3 target)
    {
        StopMoveTween();
        Stay();
        PlaceOnGround(target);
    }

    /// <summary>Places the entity on the ground at this point. The entity keeps its orders.</summary>
    protected void PlaceOnGround(Vector3 target)
    {
        mMove?.SetEnable(false);
        mModel.SetPosition(CommonHelper.GetGroundPosition(target, MAX_GROUND_DISTANCE), isWorld: false);
        mMove?.SetEnable(true);
    }

    /// <param name="type">The reason for the teleport. Only the server uses it.</param>
    public virtual void Transmit(int type, Vector3 scenePos) => UpdateToPoint(scenePos);

    // Movement without walking.

    /// <summary>Moves the entity in a straight line, through obstacles.</summary>
    /// <param name="roll_time">The duration in seconds.</param>
    protected virtual void OnMovePosNoObstruct(Vector3 endPos, float roll_time)
    {
        if (roll_time == 0)
            return;
        mMove?.StopMove();
        mMoveTween ??= CreatePositionTween(OnMoveTweenChange);
        mMoveTween.SetParam(position, endPos, roll_time, EaseType.Linear);
        mMoveTween.Reset();
        mMoveTween.Execute();
    }

    private void OnMoveTweenChange(Vector3 next)
    {
        mModel.SetPosition(next, isWorld: false);
        if (MathHelper.Vector3EqualNoY(position, mMoveData.targetPos))
            UpdateToPoint(mMoveData.targetPos);
    }

    /// <summary>
    /// Moves the entity straight to a point, or to the first wall on the way. Does nothing if the entity is already
    /// moving there.
    /// </summary>
    /// <param name="roll_time">The duration in seconds.</param>
    /// <param name="dropTweenHeight">The height of a throw, or 0 to move along the ground.</param>
    protected virtual void OnTweenPos(Vector3 endPos, float roll_time, EaseType type, float dropTweenHeight)
    {
        endPos = mMove?.GetReachablePoint(endPos) ?? endPos;
        bool isMoving = mPosTween is { started: true, finished: false };
        bool isMovingThere = isMoving && MathHelper.Vector3EqualNoY(endPos, mTweenEndPos);
        if (roll_time == 0 || isMovingThere || IsAt(endPos))
            return;
        if (!inView)
        {
            // Stop a movement that is still running. It would take the entity back.
            StopMoveTween();
            SetPosition(endPos);
            return;
        }
        mTweenEndPos = endPos;
        mPosTween ??= CreatePositionTween(OnPosTweenChange);
        mPosTween.SetParam(position, endPos, roll_time, type);
        if (dropTweenHeight > 0)
            mPosTween.SetDropTweenParam(dropTweenHeight);
        mPosTween.Reset();
        mPosTween.Execute();
    }

    /// <summary>Makes sure that the next movement starts, even if it has the same end as the last one.</summary>
    protected void ResetTweenEnd() => mTweenEndPos = new(float.NaN);

    /// <summary>Moves the entity by one step. The movement ends at a wall, or when the entity has arrived.</summary>
    private void OnPosTweenChange(Vector3 next)
    {
        bool hasReachedStep = SetPosition(next);
        if (!hasReachedStep || IsAt(mTweenEndPos))
            mPosTween!.Destroy();
    }

    /// <summary>
    /// Returns whether the entity is at this point. The height of a walking entity doesn't count, because it depends on
    /// the ground.
    /// </summary>
    protected virtual bool IsAt(Vector3 point) =>
        mMove is null ? MathHelper.Vector3Equal(position, point) : MathHelper.Vector3EqualNoY(position, point);

    protected void StopMoveTween()
    {
        mMoveTween?.Destroy();
        mPosTween?.Destroy();
    }

    /// <summary>Updates a tween that belongs to this entity, and ends it when it has finished.</summary>
    protected static void TweenLoop(BaseTween? tween)
    {
        if (tween is not { started: true })
            return;
        if (tween.finished)
        {
            // End the tween first, because its handler may start it again.
            tween.Destroy();
            tween.OnFinished();
        }
        else
            tween.Loop();
    }

    private static PositionTween CreatePositionTween(OneDelegate<Vector3> onChange)
    {
        var tween = (PositionTween)EffectHelper.CreateTween(TweenType.Position)!;
        tween.onChange = onChange;
        return tween;
    }

    // Directions. Attached effects turn with the entity.

    public void SetRotation(Quaternion rotation, bool isAnim, float rotateSpeed)
    {
        mModel.SetRotation(rotation, isAnim, rotateSpeed);
        mEffect?.AdjustPosRot();
    }

    public void FaceToDirection(Vector3 direction, bool isAnim = false, float rotateSpeed = 0)
    {
        mModel.FaceToDir(direction, isAnim, rotateSpeed);
        mEffect?.AdjustPosRot();
    }

    public void FaceToPoint(Vector3 worldPoint, bool isAnim = false, float rotateSpeed = 0)
    {
        mModel.FaceToPoint(worldPoint, isAnim, rotateSpeed);
        mEffect?.AdjustPosRot();
    }

    public void StopRotationAnim() => mModel.StopRotationAnim();

    // Paths that tables or scripts define.

    public void GoTrack(string? pathData, ParamsDelegate? onEnd) => mTrack?.GoPath(pathData, onEnd);
    public void GoTrack(string[]? pathDatas, ParamsDelegate? onEnd) => mTrack?.GoPath(pathDatas, onEnd);
    public void SetTargetPos(Vector3 target) => mTrack?.SetTargetPos(target);

    protected virtual void OnForward(object?[] args)
    {
        if (args is [Vector3 point, ..])
            FaceToPoint(point);
    }

    private void ResetMovement()
    {
        StopMoveTween();
        mTweenEndPos = default;
        ClearGoal();
        mSpeedFactor = 1;
    }
}
