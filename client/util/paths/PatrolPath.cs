using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>A place to walk to, as tables give it.</summary>
public sealed class PatrolPathNode
{
    public float[]? pos;

    /// <summary>For the walker's own use; the path doesn't turn it.</summary>
    [Given] public float[]? faceDir;

    /// <summary>Seconds to stay there.</summary>
    public float stayTime;
}

/// <summary>
/// Walks from place to place for ever, and stays at each for a while. The speed is a way for each step.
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

    private int NextIndex => (mIndex + 1) % mPatrolDatas.Count;

    public override void Start()
    {
        base.Start();
        mStartStayTime = Time.ExactNow;
        if (mPatrolDatas.Count == 0)
            return;
        transform.Position = mPatrolDatas[mIndex].Pos;
        GetDirSpeed();
    }

    /// <summary>Works out the step towards the next place.</summary>
    public void GetDirSpeed() =>
        mDirSpeed = Vectors.Unit(mPatrolDatas[NextIndex].Pos - mPatrolDatas[mIndex].Pos) * mSpeed;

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
        Vector3 rest = mPatrolDatas[NextIndex].Pos - transform.Position;
        if (rest == Vector3.Zero)
        {
            mIndex = NextIndex;
            GetDirSpeed();
            mStartStayTime = Time.ExactNow;
            mIsStay = true;
            return true;
        }
        SetPosOffset(mDirSpeed.LengthSquared() > rest.LengthSquared() ? rest : mDirSpeed);
        return true;
    }

    public override void Destroy()
    {
        mPatrolDatas.Clear();
        base.Destroy();
    }
}
