using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// Moves an entity on the navigation mesh: on the shortest path to a point, or in a direction until a wall stops it. At
/// the end of a movement, an event is raised in each frame until <see cref="StopMove"/> is called.
/// </summary>
public sealed class KxMove() : ModelObjectComponent(COM_MOVE), IMove
{
    /// <summary>A new model is placed on the ground if there is any within this distance in metres.</summary>
    private const float MAX_GROUND_DISTANCE = 500;
    private const int GROUND_AREA = 1;
    private const float NO_END = float.PositiveInfinity;
    /// <summary>The maximum speed in metres per second.</summary>
    private const float MAX_SPEED = 1000;

    private readonly NavPath mPath = new();
    private NavAgent? mNav;
    private NavObstacle? mNavObstacle;

    private Vector3 mTargetPos;
    /// <summary>
    /// True if a walk to a point was requested and hasn't started yet. It starts in the next update with a model.
    /// </summary>
    private bool mIsWalkRequested;
    /// <summary>True if the entity is walking to a point.</summary>
    private bool mIsFindingPath;

    private Vector3 mKeepMoveDirection;
    /// <summary>True if the entity is moving in a direction.</summary>
    private bool mIsKeepMoving;
    /// <summary>Seconds since the start of a movement in a direction.</summary>
    private float mPassedTime;
    /// <summary>Seconds after which a movement in a direction ends.</summary>
    private float mEndTime = NO_END;

    /// <summary>
    /// The speed in metres per second. Without the limits, an entity that is slowed by more than 100 % would walk
    /// backwards, and a very fast entity could leave the map in one step.
    /// </summary>
    private float mMoveSpeed { get; set => field = Math.Clamp(value, 0, MAX_SPEED); }

    private bool CanWalk => mNav != null && mNav.IsActiveAndEnabled;

    public void SetSpeed(float speed)
    {
        mMoveSpeed = speed;
        if (mNav != null)
            mNav.Speed = mMoveSpeed;
    }

    public void MoveToPoint(Vector3 target, float speed)
    {
        if (mIsKeepMoving)
            StopMove();
        mMoveSpeed = speed;
        mTargetPos = target;
        mIsWalkRequested = true;
    }

    /// <summary>Moves the entity in a direction, but doesn't turn it.</summary>
    public void MoveToDir(Vector3 direction, float speed, Vector3 target)
    {
        if (!CanWalk)
            return;
        StopMove();
        mMoveSpeed = speed;
        mKeepMoveDirection = Vectors.NormalizeOrZero(direction);
        mIsKeepMoving = true;
        // Without a target, the entity moves until it is stopped.
        if (target == Vector3.Zero)
            return;
        float distance = ((target - mTransform!.Position) with { Y = 0 }).Length();
        mEndTime = distance > 0 ? distance / mMoveSpeed : 0;
    }

    public void StopMove()
    {
        if (CanWalk)
        {
            mNav!.ResetPath();
            mNav.UpdatePosition = mNav.UpdateRotation = false;
        }
        mIsWalkRequested = mIsFindingPath = mIsKeepMoving = false;
        mPassedTime = 0;
        mEndTime = NO_END;
        mMoveSpeed = 0;
    }

    public Vector3[]? CalculatePath(Vector3 target) => TryFindPath(target) ? [.. mPath.Corners] : null;

    /// <summary>Returns whether a path to the point exists. The height of the point doesn't matter.</summary>
    public bool CanReach(Vector3 target) => TryFindPath(target) && mPath.Status == NavPathStatus.Complete;

    public Vector3 GetReachablePoint(Vector3 target)
    {
        if (CanWalk && NavMesh.Raycast(mTransform!.Position, target, NavMesh.ALL_AREAS, out NavHit wall))
            return wall.Position;
        return target;
    }

    public void UpdateToObstruct(Vector3 center, Vector3 size)
    {
        if (mOriginObject == null)
            return;
        SetEnable(false);
        mNavObstacle = CommonHelper.AddComponent<NavObstacle>(mOriginObject);
        mNavObstacle.Center = center;
        mNavObstacle.Size = size;
    }

    public bool UpdateNextPosition(Vector3 position)
    {
        if (!CanWalk)
            return false;
        mNav!.NextPosition = position;
        return true;
    }

    public Vector3 GetNextPosition() => CanWalk ? mNav!.NextPosition : Vector3.Zero;

    public bool IsMove() => mIsFindingPath || mIsKeepMoving;

    public void SetEnable(bool enable)
    {
        if (mNav != null)
            mNav.Enabled = enable;
    }

    /// <summary>Makes the next step start at this point, even if there are obstacles on the way to it.</summary>
    [Given]
    public void UpdateToPoint(Vector3 target)
    {
        if (mNav == null)
            return;
        mNav.Enabled = false;
        mNav.NextPosition = target;
        mNav.Enabled = true;
    }

    public override void Loop()
    {
        if (mNav == null)
            return;
        if (mIsWalkRequested)
            StartWalk();
        // This event is repeated in each frame until StopMove is called.
        else if (mIsFindingPath && HasArrived())
            SendEvent(ComEvent.MOVE_POINT_END_EVENT, 0);
        if (mIsKeepMoving && CanWalk)
            MoveOneStep();
    }

    protected override void OnUpdateComponent()
    {
        if (!NavMesh.Sample(mTransform!.Position, MAX_GROUND_DISTANCE, GROUND_AREA, out NavHit ground))
            return;
        mTransform.Position = ground.Position;
        mNav = CommonHelper.AddComponent<NavAgent>(mOriginObject!);
        // With these values, the agent reaches its direction and speed almost at once.
        mNav.AngularSpeed = 1000;
        mNav.Acceleration = 500;
        mNav.Radius = 0.1f;
        mNav.Height = 2;
        mNav.BaseOffset = 0;
        // The agent moves the model only while the entity walks to a point.
        mNav.UpdatePosition = mNav.UpdateRotation = false;
        // Continue the walk that began with the previous model.
        if (mIsFindingPath)
            MoveToPoint(mTargetPos, mMoveSpeed);
    }

    protected override void DetachFromModel()
    {
        EngineObject.Destroy(mNav);
        EngineObject.Destroy(mNavObstacle);
        mNav = null;
        mNavObstacle = null;
    }

    protected override void UnInit()
    {
        StopMove();
        mTargetPos = mKeepMoveDirection = Vector3.Zero;
    }

    private bool TryFindPath(Vector3 target) =>
        CanWalk && NavMesh.CalculatePath(mTransform!.Position, target, NavMesh.ALL_AREAS, mPath);

    private bool HasArrived() => CanWalk && MathHelper.Vector3Equal(mNav!.Destination, mTransform!.Position);

    private void StartWalk()
    {
        mIsWalkRequested = false;
        if (!CanWalk)
        {
            // An entity that can't walk is placed at the target at once.
            mTransform!.Position = mTargetPos;
            SendEvent(ComEvent.MOVE_POINT_END_EVENT, 0);
            return;
        }
        mIsFindingPath = true;
        mNav!.Speed = mMoveSpeed;
        mNav.UpdatePosition = mNav.UpdateRotation = true;
        mNav.Destination = mTargetPos;
    }

    /// <summary>
    /// Moves the entity by one step. The navigation agent isn't used for this, because it would move the entity one frame
    /// later. The joystick must have an effect in the same frame, and the entity must stop at once.
    /// </summary>
    private void MoveOneStep()
    {
        // The last step is shorter, so that the entity doesn't pass its target.
        float seconds = Math.Clamp(mEndTime - mPassedTime, 0, Time.Delta);
        mNav!.NextPosition = mTransform!.Position + mKeepMoveDirection * (mMoveSpeed * seconds);
        // The agent has corrected this position, so that it is on the navigation mesh.
        mTransform.Position = mNav.NextPosition;
        mPassedTime += Time.Delta;
        if (mPassedTime >= mEndTime)
            SendEvent(ComEvent.MOVE_DIR_END_EVENT, 0);
    }
}
