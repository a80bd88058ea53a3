using System.Numerics;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Base class of paths. A path moves one object over game time. The owner calls <see cref="Start"/>, and then
/// <see cref="Loop"/> in each frame until the status is <see cref="PathStatus.Destroy"/>. Each step adds an offset to
/// the current position of the object, so other code can move the object too.
/// </summary>
public abstract class BasePath
{
    private const float MAX_GROUND_DISTANCE = 10;
    protected const float POSITION_TOLERANCE = 0.01f;
    private const float GROUND_TOLERANCE = 0.2f;

    private readonly NavAgent? mNavMeshAgent;
    private Collider? mCheckBlockCollider;
    private bool mIsXLimitToMesh;
    private bool mIsZLimitToMesh;
    private bool mIsHitGround;
    private bool mIsHitWall;
    /// <summary>The game time in seconds of the previous step, or 0 before the first step.</summary>
    private double mLastLoopTime;
    private double mPauseStartTime;

    /// <summary>True if the object moves along the axes of the world instead of its own.</summary>
    public bool isIgnoreFace;

    public ParamsDelegate? onStop;

    /// <summary>Called with the point where the object first touches a wall.</summary>
    public ParamsDelegate? onHitWall;

    /// <summary>Called with the point where the object first touches the ground.</summary>
    public ParamsDelegate? onHitGround;
    public ParamsDelegate? onAtHighest;
    public ParamsDelegate? onForward;

    /// <summary>A callback that is free for the owner of the path. The path itself never calls it.</summary>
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
    /// <summary>
    /// The game time in seconds at which the path started. It is a double, because a float becomes too inaccurate when
    /// the game runs for a long time.
    /// </summary>
    public double startTime { get; private set; }

    /// <summary>The parameters of the path as a JSON array. Their meaning depends on the type of path.</summary>
    public JToken? pathData { get; private set; }

    /// <summary>The time in seconds since the path started, without pauses.</summary>
    protected float intervalTime => (float)(Time.ExactNow - startTime);

    /// <summary>The time in seconds since the previous step.</summary>
    protected float deltaTime { get; private set; }

    /// <summary>Replaces the parameters of the path.</summary>
    public void UpdateData(JToken? data)
    {
        pathData = data;
        if (data is JArray parameters)
            ReadParameters(parameters);
    }

    /// <summary>Reads the parameters of this type of path. The constructor calls this method too.</summary>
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

    /// <summary>Ends the path and notifies its owner.</summary>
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
        // Move these times by the length of the pause, as if there had been none.
        double paused = Time.ExactNow - mPauseStartTime;
        startTime += paused;
        if (mLastLoopTime > 0)
            mLastLoopTime += paused;
    }

    /// <summary>Makes one step. Returns false if the path isn't running or has just ended.</summary>
    public virtual bool Loop(Vector3 targetPos)
    {
        if (transform == null || status != PathStatus.Play)
            return false;
        deltaTime = mLastLoopTime > 0 ? (float)(Time.ExactNow - mLastLoopTime) : Time.Delta;
        mLastLoopTime = Time.ExactNow;
        return true;
    }

    /// <summary>
    /// Returns the position after this number of seconds, relative to the start of the path. The z axis points in the
    /// direction in which the object looks. Only subclasses of <see cref="SampledPath"/> support this method.
    /// </summary>
    public virtual Vector3 SamplePosition(float t)
    {
        LogHelper.Warning($"{GetType().Name}not support SamplePosition(float time)");
        return transform.Position;
    }

    /// <summary>Releases the resources of the path.</summary>
    public virtual void Destroy() { }

    /// <summary>Sets whether other bodies can stop the object.</summary>
    /// <param name="checkCollider">The collider of the object itself.</param>
    [Given] public void SetBlockEnable(bool isEnable, Collider? checkCollider) =>
        mCheckBlockCollider = isEnable ? checkCollider : null;

    /// <summary>
    /// Sets what happens if the object falls beyond the edge of the navigation mesh. If both <paramref name="x"/> and
    /// <paramref name="z"/> are true, the path reports that the object touches the ground at the edge. Otherwise it
    /// reports nothing. The other two parameters have no effect.
    /// </summary>
    public void SetLimitToMesh(bool x, bool y, bool z, bool isYLimitToMeshUp)
    {
        mIsXLimitToMesh = x;
        mIsZLimitToMesh = z;
    }

    /// <summary>
    /// Moves the object by an offset, and notifies the owner when the object first touches a wall or the ground.
    /// </summary>
    /// <returns>
    /// False if the offset isn't a finite number, which can happen if a parameter of the path is zero or negative. In
    /// this case the object doesn't move, and the path ends.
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
        Vector3 worldOffset = isIgnoreFace ? offset : transform.TransformDirection(offset);
        Vector3 expected = before + worldOffset;
        Vector3 reached = expected;
        if (mCheckBlockCollider != null)
        {
            Vector3 movement = expected - before;
            // If another body is in the way, this call changes "reached" to the position beside that body.
            CommonHelper.IsRaycastOtherCollider(mCheckBlockCollider, movement, movement.Length(), ref reached, isSlide: true);
        }
        transform.Position = reached;
        // Other bodies don't count as walls or ground. So check the position that the object would have without them.
        CheckHitWallOrGround(before, expected, meshPosition: GetNavPos(expected));
        return true;
    }

    /// <summary>
    /// Returns the point of the navigation mesh that the object reaches when it moves to the given position.
    /// </summary>
    protected Vector3 GetNavPos(Vector3 expected)
    {
        if (mNavMeshAgent == null)
            return CommonHelper.GetGroundPosition(expected, MAX_GROUND_DISTANCE);
        mNavMeshAgent.NextPosition = expected;
        return mNavMeshAgent.NextPosition;
    }

    /// <summary>
    /// Reports when the object first leaves the navigation mesh sideways (a wall), and when it first falls below it.
    /// </summary>
    /// <param name="meshPosition">The result of <see cref="GetNavPos"/> for the expected position.</param>
    private void CheckHitWallOrGround(Vector3 before, Vector3 expected, Vector3 meshPosition)
    {
        bool isOnMesh = MathHelper.Vector3EqualNoY(expected, meshPosition, POSITION_TOLERANCE);
        if (!isOnMesh && !mIsHitWall)
            OnHitWall(meshPosition with { Y = expected.Y });
        bool isBelowGround = expected.Y < before.Y && expected.Y < meshPosition.Y - GROUND_TOLERANCE;
        // SetLimitToMesh decides whether an object beyond the edge of the mesh can still touch the ground.
        bool canHitGround = isOnMesh || (mIsXLimitToMesh && mIsZLimitToMesh);
        if (isBelowGround && canHitGround && !mIsHitGround)
            OnHitGround(meshPosition);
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
