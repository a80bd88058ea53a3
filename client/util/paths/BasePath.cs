using System.Numerics;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Moves one object over game time. The owner calls <see cref="Start"/>, then <see cref="Loop"/> once a frame until the
/// status is <see cref="PathStatus.Destroy"/>. The object is moved by the way since the last step, so what others do to
/// its position in between stays.
/// </summary>
public abstract class BasePath
{
    private const float GROUND_DISTANCE = 10;
    protected const float SAME_PLACE = 0.01f;
    private const float BELOW_GROUND = 0.2f;

    private readonly NavAgent? mNavMeshAgent;
    private Collider? mCheckBlockCollider;
    private bool mIsXLimitToMesh;
    private bool mIsZLimitToMesh;
    private bool mIsHitGround;
    private bool mIsHitWall;
    private double mLastLoopTime;
    private double mPauseStartTime;

    /// <summary>Moves along the world's axes instead of the object's own.</summary>
    public bool isIgnoreFace;

    public ParamsDelegate? onStop;

    /// <summary>Gets the point of the first contact with a wall.</summary>
    public ParamsDelegate? onHitWall;

    /// <summary>Gets the point of the first contact with the ground.</summary>
    public ParamsDelegate? onHitGround;
    public ParamsDelegate? onAtHighest;
    public ParamsDelegate? onForward;

    /// <summary>For the owner's use; no path raises it.</summary>
    [Given] public ParamsDelegate? onChangeTrack;

    protected BasePath(PathType type, Transform transform, JToken? data, bool isWalking = true)
    {
        pathType = type;
        this.transform = transform;
        mNavMeshAgent = isWalking ? transform.GetComponent<NavAgent>() : null;
        UpdateData(data);
    }

    public PathType pathType { get; }
    public Transform transform { get; }
    public PathStatus status { get; protected set; }
    public Vector3 startPos { get; private set; }
    /// <summary>In exact game time, like all points in time here: only what lies between two of them is a float.</summary>
    public double startTime { get; private set; }

    /// <summary>The parameters of this kind, an array.</summary>
    public JToken? pathData { get; private set; }

    /// <summary>Seconds since the start, without the pauses.</summary>
    protected float intervalTime => (float)(Time.ExactNow - startTime);

    /// <summary>Seconds since the step before this one.</summary>
    protected float deltaTime { get; private set; }

    /// <summary>Sets new parameters.</summary>
    public void UpdateData(JToken? data)
    {
        pathData = data;
        if (data is JArray parameters)
            ReadParameters(parameters);
    }

    /// <summary>Takes over the kind's parameters. Runs inside the constructor too.</summary>
    protected virtual void ReadParameters(JArray parameters) { }

    protected static float GetFloat(JArray parameters, int index) =>
        JsonHelper.ConvertToFloat(parameters.ElementAtOrDefault(index));

    protected static Vector3 GetVector3(JArray parameters, int index) =>
        index < parameters.Count ? JsonHelper.ConvertToVector3(parameters[index]) : Vector3.Zero;

    public virtual void Start()
    {
        status = PathStatus.Play;
        startPos = transform.Position;
        startTime = Time.ExactNow;
        mLastLoopTime = 0;
    }

    /// <summary>Ends the path and tells its owner.</summary>
    public virtual void Stop()
    {
        onStop?.Invoke([]);
        status = PathStatus.Destroy;
    }

    public virtual void Pause()
    {
        if (status != PathStatus.Play)
            return;
        status = PathStatus.Pause;
        mPauseStartTime = Time.ExactNow;
    }

    public virtual void UnPause()
    {
        if (status != PathStatus.Pause)
            return;
        status = PathStatus.Play;
        double paused = Time.ExactNow - mPauseStartTime;
        startTime += paused;
        if (mLastLoopTime > 0)
            mLastLoopTime += paused;
    }

    /// <summary>One step. False when the path doesn't play or has just ended.</summary>
    public virtual bool Loop(Vector3 targetPos)
    {
        if (transform == null || status != PathStatus.Play)
            return false;
        deltaTime = mLastLoopTime > 0 ? (float)(Time.ExactNow - mLastLoopTime) : Time.Delta;
        mLastLoopTime = Time.ExactNow;
        return true;
    }

    /// <summary>Where the path is after so many seconds, from its start and along its own axes.</summary>
    public virtual Vector3 SamplePosition(float t)
    {
        LogHelper.Warning($"{GetType().Name}not support SamplePosition(float time)");
        return transform.Position;
    }

    /// <summary>Releases what the path holds.</summary>
    public virtual void Destroy() { }

    /// <summary>Keeps the object out of other bodies.</summary>
    [Given] public void SetBlockEnable(bool isEnable, Collider? checkCollider) =>
        mCheckBlockCollider = isEnable ? checkCollider : null;

    /// <summary>
    /// Says which axes are held to the navigation mesh. Held sideways, an object beyond the mesh's edge touches the
    /// ground there. The vertical limits play no part; owners set them all the same.
    /// </summary>
    public void SetLimitToMesh(bool x, bool y, bool z, bool isYLimitToMeshUp)
    {
        mIsXLimitToMesh = x;
        mIsZLimitToMesh = z;
    }

    /// <summary>Moves the object by an offset, and reports walls and ground that it meets.</summary>
    /// <returns>
    /// False when that leads nowhere, as a zero or a negative value among the parameters can make it. The path has then
    /// ended where the object is.
    /// </returns>
    protected bool SetPosOffset(Vector3 offset)
    {
        if (!float.IsFinite(offset.X + offset.Y + offset.Z))
        {
            LogHelper.Error($"\"{transform.SceneObject.Name}\" can't follow a path of kind {pathType} with the parameters " +
                $"{pathData?.ToString(Formatting.None)}");
            Stop();
            return false;
        }

        Vector3 before = transform.Position;
        Vector3 expected = before + (isIgnoreFace ? offset : transform.TransformDirection(offset));
        Vector3 reached = expected;
        if (mCheckBlockCollider != null)
        {
            Vector3 way = expected - before;
            CommonHelper.IsRaycastOtherCollider(mCheckBlockCollider, way, way.Length(), ref reached, true);
        }
        transform.Position = reached;
        CheckHitWallOrGround(expected, GetNavPos(expected), before);
        return true;
    }

    /// <summary>The point of the navigation mesh for a position.</summary>
    protected Vector3 GetNavPos(Vector3 expected)
    {
        if (mNavMeshAgent == null)
            return CommonHelper.GetGroundPosition(expected, GROUND_DISTANCE);
        mNavMeshAgent.NextPosition = expected;
        return mNavMeshAgent.NextPosition;
    }

    private void CheckHitWallOrGround(Vector3 expected, Vector3 navigation, Vector3 before)
    {
        bool isOnMesh = MathHelper.Vector3EqualNoY(expected, navigation, SAME_PLACE);
        if (!isOnMesh && !mIsHitWall)
            OnHitWall(navigation with { Y = expected.Y });

        bool isFalling = expected.Y < before.Y && expected.Y < navigation.Y - BELOW_GROUND;
        if (isFalling && !mIsHitGround && (isOnMesh || (mIsXLimitToMesh && mIsZLimitToMesh)))
            OnHitGround(navigation);
    }

    protected virtual void OnHitWall(Vector3 point)
    {
        mIsHitWall = true;
        onHitWall?.Invoke([point]);
    }

    protected virtual void OnHitGround(Vector3 point)
    {
        mIsHitGround = true;
        onHitGround?.Invoke([point]);
    }
}
