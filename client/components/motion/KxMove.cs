using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>
/// Moves an entity over the navigation mesh: along the shortest way to a point, or on in a direction until walls stop it.
/// The end of a move is told in every frame until somebody stops it.
/// </summary>
public sealed class KxMove() : BodyComponent(COM_MOVE), IMove
{
    /// <summary>A new model is put on the ground if there is any so near.</summary>
    private const float FARTHEST_GROUND = 500;
    private const int GROUND_AREA = 1;
    private const float NO_END = float.PositiveInfinity;
    /// <summary>Metres a second.</summary>
    private const float FASTEST = 1000;

    private readonly NavPath mPath = new();
    private NavAgent? mNav;
    private NavObstacle? mNavObstacle;

    private Vector3 mTargetPos;
    /// <summary>A target waits for the next step, or for a model that can go there.</summary>
    private bool mFindPathReset;
    private bool mIsFindingPath;

    private Vector3 mKeepMoveDirection;
    private bool mIsKeepMoving;
    private float mPassedTime;
    private float mEndTime = NO_END;

    /// <summary>Who is slowed by more than he has stays where he is, and nobody leaves the land in one step.</summary>
    private float mMoveSpeed { get; set => field = Math.Clamp(value, 0, FASTEST); }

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
        mFindPathReset = true;
    }

    /// <summary>The entity turns itself to where it wants to look.</summary>
    public void MoveToDir(Vector3 direction, float speed, Vector3 target)
    {
        if (!CanWalk)
            return;
        StopMove();
        mMoveSpeed = speed;
        mKeepMoveDirection = Vectors.Unit(direction);
        mIsKeepMoving = true;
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
        mFindPathReset = mIsFindingPath = mIsKeepMoving = false;
        mPassedTime = 0;
        mEndTime = NO_END;
        mMoveSpeed = 0;
    }

    public Vector3[]? CalculatePath(Vector3 target) => FindPath(target) ? [.. mPath.Corners] : null;

    /// <summary>Heights don't count.</summary>
    public bool CanReach(Vector3 target) => FindPath(target) && mPath.Status == NavPathStatus.Complete;

    public Vector3 Reach(Vector3 target) =>
        CanWalk && NavMesh.Raycast(mTransform!.Position, target, NavMesh.ALL_AREAS, out NavHit wall) ? wall.Position : target;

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

    /// <summary>The next step begins there, whatever lies between.</summary>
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
        if (mFindPathReset)
            SetOut();
        else if (mIsFindingPath && CanWalk && MathHelper.Vector3Equal(mNav.Destination, mTransform!.Position))
            SendEvent(ComEvent.MOVE_POINT_END_EVENT, 0);
        if (mIsKeepMoving && CanWalk)
            KeepMoving();
    }

    protected override void OnUpdateComponent()
    {
        if (!NavMesh.Sample(mTransform!.Position, FARTHEST_GROUND, GROUND_AREA, out NavHit ground))
            return;
        mTransform.Position = ground.Position;
        mNav = CommonHelper.AddComponent<NavAgent>(mOriginObject!);
        mNav.AngularSpeed = 1000;
        mNav.Acceleration = 500;
        mNav.Radius = 0.1f;
        mNav.Height = 2;
        mNav.BaseOffset = 0;
        mNav.UpdatePosition = mNav.UpdateRotation = false;
        if (mIsFindingPath)
            MoveToPoint(mTargetPos, mMoveSpeed);
    }

    protected override void OnLeaveBody()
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

    private bool FindPath(Vector3 target) =>
        CanWalk && NavMesh.CalculatePath(mTransform!.Position, target, NavMesh.ALL_AREAS, mPath);

    private void SetOut()
    {
        mFindPathReset = false;
        if (!CanWalk)
        {
            // Who can't walk is put there.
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
    /// One step, at once: who holds a stick sees it in the same frame, and a stop leaves nothing to be walked.
    /// </summary>
    private void KeepMoving()
    {
        float seconds = Math.Clamp(mEndTime - mPassedTime, 0, Time.Delta);
        mNav!.NextPosition = mTransform!.Position + mKeepMoveDirection * (mMoveSpeed * seconds);
        mTransform.Position = mNav.NextPosition;
        mPassedTime += Time.Delta;
        if (mPassedTime >= mEndTime)
            SendEvent(ComEvent.MOVE_DIR_END_EVENT, 0);
    }
}
