using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Movement. An order waits until the entity can run; what its data demands happens at once. It walks over the ground,
/// is moved straight to a point whatever stands in between, or is thrown; and who is out of view is simply put there.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>Degrees. Who has to turn further than this does so at once.</summary>
    private const float SMOOTH_TURN = 45;
    private const float TURN_SPEED = 500;
    private const float DATA_TURN_SPEED = 800;
    /// <summary>Seconds in which the data moves an entity straight to a point.</summary>
    private const float SHORT_TIME = 0.1f;
    /// <summary>Who is placed further than this from the ground stays there.</summary>
    private const float GROUND_DISTANCE = 10;

    protected MoveData mMoveData;
    /// <summary>The way straight to a point.</summary>
    private PositionTween? mMoveTween;
    /// <summary>Where a blow, a roll or a motion takes it.</summary>
    private PositionTween? mPosTween;
    private Vector3 mTweenEndPos;

    /// <summary>An order to move.</summary>
    protected record struct MoveData
    {
        public MoveType moveType;
        public Vector3 moveDir;
        public Vector3 targetPos;
        /// <summary>It looks where it goes.</summary>
        public bool faceOn;
    }

    // What it is asked for.

    /// <param name="isForce">Also while it does something that forbids walking.</param>
    /// <param name="isIngroneObstruct">Straight there, whatever stands in between.</param>
    public virtual void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ForgetGoal();
        if (inView)
            SetOut(targetPos, isForce, isIngroneObstruct);
        else
            BePlaced(targetPos);
    }

    private void SetOut(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        if (!CanMove(isForce) || MathHelper.Vector3EqualNoY(position, targetPos))
            return;
        mMoveData.moveType = isIngroneObstruct ? MoveType.Tween : MoveType.POINT;
        if (isForce)
            SetParamValue(ParamConst.B_LOCK_MOVE, false);
        SetParamValue(ParamConst.B_MOVE, true);
        mMoveData.targetPos = targetPos;
        if (IsStateOn(State.RUN))
            OnMoveHandler();
    }

    /// <param name="targetPosi">Where it ends, or zero for a way without end.</param>
    /// <param name="faceOn">It looks where it goes.</param>
    public virtual void MoveToDir(Vector3 moveDir, Vector3 targetPosi, bool faceOn)
    {
        if (!CanMove(false))
            return;
        ForgetGoal();
        SetParamValue(ParamConst.B_MOVE, true);
        mMoveData = new() { moveType = MoveType.DIR, moveDir = moveDir, targetPos = targetPosi, faceOn = faceOn };
        if (IsStateOn(State.RUN))
            OnMoveHandler();
    }

    public virtual void StopMove()
    {
        mMove?.StopMove();
        mMoveTween?.Destroy();
        SetParamValue(ParamConst.B_MOVE, false);
        // What leads it may lead it on the same way again.
        mEntityData?.moveHandler.Forget();
    }

    public virtual bool CanMove(bool isForce) => isForce || !GetBoolValue(ParamConst.B_LOCK_MOVE);
    public virtual bool CanReach(Vector3 target) => mMove is not null && mMove.CanReach(target);

    /// <summary>The entity can run: the order that waits is carried out.</summary>
    protected virtual void OnMoveHandler()
    {
        StopRotationAnim();
        StopMoveTween();
        float speed = mEntityData.propertyData.GetFloatProp(PropDefine.speed, true);
        switch (mMoveData.moveType)
        {
            case MoveType.POINT:
                mMove?.MoveToPoint(mMoveData.targetPos, speed * mHaste);
                break;
            case MoveType.DIR:
                mMove?.MoveToDir(mMoveData.moveDir, speed, mMoveData.targetPos);
                if (!mMoveData.faceOn)
                    break;
                bool isSmooth = Angles.Between(forward, mMoveData.moveDir) < SMOOTH_TURN;
                FaceToDirection(mMoveData.moveDir, isSmooth, TURN_SPEED);
                break;
            default:
                MoveStraight(speed);
                break;
        }
    }

    /// <summary>Beasts and people have one motion to walk and one to run, as far as they have two.</summary>
    protected void PlayRunMotion() => PlayRunMotion(ConfigHelper.GetParamConfig()?.GetFloat("monsterQuickRunSpeed") ?? 0);

    /// <param name="quickSpeed">From which on it runs.</param>
    protected void PlayRunMotion(float quickSpeed)
    {
        if (mStateMotion is not [var slow, var quick, ..] || GetOwnMotion(GetCurState()) is not null)
            return;
        string wanted = mEntityData.propertyData.GetFloatProp(PropDefine.speed, true) >= quickSpeed ? quick : slow;
        // Who has only one goes on with it, however often he is told to run.
        wanted = GetFixMotion(wanted) ?? wanted;
        if (mAnimation.motionName != wanted)
            PlayMotion(wanted, true);
    }

    protected virtual void OnMovePointEnd(long value)
    {
        StopMove();
        if (mGoal is { } goal)
            Arrive(goal);
    }

    protected virtual void OnMoveDirEnd(long value) => StopMove();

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

    // What its data demands.

    protected virtual void OnMove(KxData data)
    {
        if (data is not MoveHandler order)
            return;
        switch (order.moveType)
        {
            case MoveType.DIR when order.moveDir == Vector3.Zero:
                StopMove();
                break;
            // Whoever leads it asks again until it can.
            case MoveType.POINT or MoveType.DIR when !CanMove(true):
                order.Forget();
                break;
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
                OnTweenPos(order.targetPos, SHORT_TIME, EaseType.Linear, 0);
                break;
        }
    }

    protected virtual void OnRotateChange(KxData data)
    {
        if (data is RotateHandler order)
            SetRotation(order.rotation, true, DATA_TURN_SPEED);
    }

    protected virtual void OnFly(KxData data)
    {
        if (data is not FlyHandler order)
            return;
        Stay();
        StopMoveTween();
        OnTweenPos(order.pos, order.duration, EaseType.OutQuad, 0);
    }

    // Places.

    /// <summary>One step, which the ground may not allow. Who doesn't walk is put there.</summary>
    /// <returns>Whether the entity got there.</returns>
    protected virtual bool SetPosition(Vector3 pos)
    {
        if (mEntityData is null)
            return false;
        if (MathHelper.Vector3Equal(position, pos))
            return true;
        if (mMove is null || !mMove.UpdateNextPosition(pos))
        {
            mModel.SetPosition(pos, false);
            return true;
        }
        Vector3 next = mMove.GetNextPosition();
        mModel.SetPosition(next, false);
        return MathHelper.Vector3EqualNoY(next, pos);
    }

    /// <summary>Puts it on the ground there, whatever it was doing.</summary>
    public virtual void UpdateToPoint(Vector3 target)
    {
        StopMoveTween();
        Stay();
        PutOnGround(target);
    }

    /// <summary>It still goes where it was told to.</summary>
    protected void PutOnGround(Vector3 target)
    {
        mMove?.SetEnable(false);
        mModel.SetPosition(CommonHelper.GetGroundPosition(target, GROUND_DISTANCE), false);
        mMove?.SetEnable(true);
    }

    /// <param name="type">What for; only the server's business.</param>
    public virtual void Transmit(int type, Vector3 scenePos) => UpdateToPoint(scenePos);

    // Ways that no feet go.

    protected virtual void OnMovePosNoObstruct(Vector3 endPos, float roll_time)
    {
        if (roll_time == 0)
            return;
        mMove?.StopMove();
        mMoveTween ??= NewTween(OnMoveTweenChange);
        mMoveTween.SetParam(position, endPos, roll_time, EaseType.Linear);
        mMoveTween.Reset();
        mMoveTween.Execute();
    }

    private void OnMoveTweenChange(Vector3 place)
    {
        mModel.SetPosition(place, false);
        if (MathHelper.Vector3EqualNoY(position, mMoveData.targetPos))
            UpdateToPoint(mMoveData.targetPos);
    }

    /// <summary>Takes it straight to a point, or to the wall before it. The same one again on the way there is no order.</summary>
    /// <param name="dropTweenHeight">How high it is thrown; 0 for a way along the ground.</param>
    protected virtual void OnTweenPos(Vector3 endPos, float roll_time, EaseType type, float dropTweenHeight)
    {
        endPos = mMove?.Reach(endPos) ?? endPos;
        bool isOnWay = mPosTween is { started: true, finished: false } && MathHelper.Vector3EqualNoY(endPos, mTweenEndPos);
        if (roll_time == 0 || isOnWay || IsAt(endPos))
            return;
        if (!inView)
        {
            // A way that it is still on would take it back.
            StopMoveTween();
            SetPosition(endPos);
            return;
        }
        mTweenEndPos = endPos;
        mPosTween ??= NewTween(OnPosTweenChange);
        mPosTween.SetParam(position, endPos, roll_time, type);
        if (dropTweenHeight > 0)
            mPosTween.SetDropTweenParam(dropTweenHeight);
        mPosTween.Reset();
        mPosTween.Execute();
    }

    /// <summary>To the point before this one again, if need be.</summary>
    protected void ForgetTweenEnd() => mTweenEndPos = new(float.NaN);

    private void OnPosTweenChange(Vector3 place)
    {
        if (!SetPosition(place) || IsAt(mTweenEndPos))
            mPosTween!.Destroy();
    }

    /// <summary>How high who walks has to be, the ground decides.</summary>
    protected virtual bool IsAt(Vector3 place) =>
        mMove is null ? MathHelper.Vector3Equal(position, place) : MathHelper.Vector3EqualNoY(position, place);

    protected void StopMoveTween()
    {
        mMoveTween?.Destroy();
        mPosTween?.Destroy();
    }

    /// <summary>One step of a tween that the entity keeps for itself.</summary>
    protected static void TweenLoop(BaseTween? tween)
    {
        if (tween is not { started: true })
            return;
        if (tween.finished)
        {
            tween.Destroy();
            tween.OnFinished();
        }
        else
            tween.Loop();
    }

    private static PositionTween NewTween(OneDelegate<Vector3> onChange)
    {
        var tween = (PositionTween)EffectHelper.CreateTween(TweenType.Position)!;
        tween.onChange = onChange;
        return tween;
    }

    // Where it looks. What hangs on it turns too.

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

    // Paths that tables or scripts draw.

    public void GoTrack(string? pathData, ParamsDelegate? onEnd) => mTrack?.GoPath(pathData, onEnd);
    public void GoTrack(string[]? pathDatas, ParamsDelegate? onEnd) => mTrack?.GoPath(pathDatas, onEnd);
    public void SetTargetPos(Vector3 target) => mTrack?.SetTargetPos(target);

    protected virtual void OnForward(object?[] args)
    {
        if (args is [Vector3 point, ..])
            FaceToPoint(point);
    }

    private void ForgetMoves()
    {
        StopMoveTween();
        mTweenEndPos = default;
        ForgetGoal();
        mHaste = 1;
    }
}
