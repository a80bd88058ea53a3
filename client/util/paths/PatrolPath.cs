using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>A waypoint of a patrol, as the tables define it.</summary>
public sealed class PatrolPathNode
{
    public float[]? pos;

    /// <summary>
    /// The direction in which the object should look at the waypoint. The path itself ignores this value.
    /// </summary>
    [Given] public float[]? faceDir;

    /// <summary>The time in seconds for which the object stays at the waypoint.</summary>
    public float stayTime;
}

/// <summary>
/// A path on which the object walks from waypoint to waypoint without end, and stays at each waypoint for some time.
/// The speed is in metres per frame, not per second.
/// </summary>
public sealed class PatrolPath : BasePath
{
    private readonly record struct PatrolData(Vector3 Pos, float StayTime);

    private readonly List<PatrolData> mPatrolDatas = [];
    private readonly float mSpeed;
    private Vector3 mDirSpeed;
    private int mIndex;
    private bool mIsStay;
    private double mStartStayTime;

    public PatrolPath(Transform transform, JToken? data, IReadOnlyList<PatrolPathNode> nodes, float speed)
        : base(PathType.Patrol, transform, data)
    {
        mSpeed = speed;
        foreach (PatrolPathNode node in nodes)
            mPatrolDatas.Add(new(MathHelper.ToVector3(node.pos), node.stayTime));
    }

    private int NextWaypointIndex => (mIndex + 1) % mPatrolDatas.Count;

    public override void Start()
    {
        base.Start();
        mStartStayTime = Time.ExactNow;
        if (mPatrolDatas.Count == 0)
            return;
        transform.Position = mPatrolDatas[mIndex].Pos;
        GetDirSpeed();
    }

    /// <summary>Sets the movement for each frame until the object reaches the next waypoint.</summary>
    public void GetDirSpeed() =>
        mDirSpeed = Vectors.NormalizeOrZero(mPatrolDatas[NextWaypointIndex].Pos - mPatrolDatas[mIndex].Pos) * mSpeed;

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;
        if (mPatrolDatas.Count < 2)
            return true;

        if (mIsStay)
        {
            mIsStay = Time.ExactNow - mStartStayTime <= mPatrolDatas[mIndex].StayTime;
            return true;
        }

        Vector3 toWaypoint = mPatrolDatas[NextWaypointIndex].Pos - transform.Position;
        if (toWaypoint == Vector3.Zero)
        {
            // The previous step ended exactly at the waypoint. Wait there for its StayTime.
            mIndex = NextWaypointIndex;
            // This call sets mDirSpeed for the next section of the path.
            GetDirSpeed();
            mStartStayTime = Time.ExactNow;
            mIsStay = true;
            return true;
        }

        // mDirSpeed is the movement in one frame. Don't move beyond the waypoint.
        bool isLastStep = mDirSpeed.LengthSquared() > toWaypoint.LengthSquared();
        SetPosOffset(isLastStep ? toWaypoint : mDirSpeed);
        return true;
    }

    public override void Destroy()
    {
        mPatrolDatas.Clear();
        base.Destroy();
    }
}
