namespace Engine;

/// <summary>
/// Moves an object along the navigation mesh, and never off it. It stops exactly at the reachable point that is nearest
/// to its destination.
/// </summary>
public sealed class NavAgent : Behaviour
{
    /// <summary>An agent is put onto the mesh only if the mesh is nearer to it than this, in metres.</summary>
    private const float MAX_MESH_DISTANCE = 10;
    /// <summary>
    /// The largest difference, in metres, between two positions that count as the same. A position can change this much
    /// through rounding in the parents' transforms.
    /// </summary>
    private const float POSITION_TOLERANCE = 5e-5f;

    /// <summary>
    /// The largest number of agents that search a new path in one frame because the ground has changed. The others
    /// wait, because a moving wall can affect many paths at once.
    /// </summary>
    private const int MAX_SEARCHES_PER_FRAME = 16;

    private static readonly List<NavAgent> mAll = [];
    /// <summary>The agents that wait for a new path, in the order of their requests.</summary>
    private static readonly Queue<NavAgent> mWaiting = [];
    private static int mSearchesLeft;

    private readonly NavPath mPath = new();
    /// <summary>The surface on which the agent is; null while it is off the mesh.</summary>
    private NavSurface? mSurface;
    /// <summary>The surface of the scene, and its version, when the agent last looked for changes.</summary>
    private (NavSurface? Surface, int Version) mKnownSurface;
    private NavWalker mWalker;
    /// <summary>
    /// The agent's position while it is off the mesh or disabled; null to use the position of its transform.
    /// </summary>
    private Vector3? mPositionOffMesh;
    /// <summary>
    /// The transform's position when the agent last read or wrote it. Another value now means that other code has moved
    /// the object.
    /// </summary>
    private Vector3 mLastTransformPosition;
    private Vector3 mTarget;
    private Vector3? mReachableEnd;
    /// <summary>The index of the path's next waypoint; 0 without a path.</summary>
    private int mNextWaypoint;
    /// <summary>
    /// True if the ground has changed and the agent waits for a new path. Meanwhile it follows the old one until a wall
    /// stops it.
    /// </summary>
    private bool mIsWaitingForPath;

    /// <summary>
    /// The point to which the agent walks, or its own position if it has no path. If this is set to a position that the
    /// agent can't reach, the agent walks to the nearest reachable point.
    /// </summary>
    [NotCopied]
    public Vector3 Destination
    {
        get
        {
            UpdateSurface();
            return mReachableEnd ?? NextPosition;
        }
        set => SetDestination(value);
    }

    public float Speed { get; set; } = 3.5f;
    public float Acceleration { get; set; } = 8;
    /// <summary>The speed of turning, in degrees per second.</summary>
    public float AngularSpeed { get; set; } = 120;
    public float StoppingDistance { get; set; }
    public float Radius { get; set; } = 0.5f;
    public float Height { get; set; } = 2;
    /// <summary>The height of the object above the surface, in metres.</summary>
    public float BaseOffset { get; set; }
    public int Areas { get; set; } = NavMesh.ALL_AREAS;

    /// <summary>
    /// The agent's position on the surface. If this is set, the agent moves there at once, but it slides along the
    /// walls in its way. If this is set while the agent is disabled, the agent begins there when it is enabled.
    /// </summary>
    [NotCopied]
    public Vector3 NextPosition
    {
        get
        {
            UpdateSurface();
            if (mSurface is not null)
                return mWalker.Position;
            return mPositionOffMesh ?? GetPositionUnderObject();
        }
        set
        {
            UpdateSurface();
            // If other code has moved the object, for example over a wall, the agent begins at the object's new
            // position.
            if (IsAwake && Transform.Position != mLastTransformPosition)
                FollowTransform();
            mLastTransformPosition = Transform.Position;
            if (mSurface is not null)
                SlideTo(NavGeometry.ToMap(value));
            else if (IsAwake)
                PlaceOnMesh(value);
            else
                mPositionOffMesh = value;
        }
    }

    /// <summary>
    /// The current speed and direction. If this is set while the agent has no path, the agent moves in this direction
    /// and slows down until it stops.
    /// </summary>
    [NotCopied]
    public Vector3 Velocity { get; set; }

    /// <summary>
    /// True if the agent moves its object, and follows the object when other code moves it. If this is false, the agent
    /// only follows the object when <see cref="NextPosition"/> is set.
    /// </summary>
    public bool UpdatePosition { get; set; } = true;
    /// <summary>True if the agent turns its object in the direction of its movement.</summary>
    public bool UpdateRotation { get; set; } = true;
    public bool HasPath => mNextWaypoint > 0;
    public NavPathStatus PathStatus => mPath.Status;
    /// <summary>The current path. The same object is used again for the next destination.</summary>
    public NavPath Path => mPath;
    /// <summary>The length of the rest of the path, in metres, without differences in height.</summary>
    public float RemainingDistance
    {
        get
        {
            UpdateSurface();
            if (!HasPath)
                return 0;
            NavWaypoint next = mPath.Waypoints[mNextWaypoint];
            return Vector2.Distance(mWalker.MapPosition, next.MapPosition) + next.RemainingLength;
        }
    }

    public bool IsOnMesh
    {
        get
        {
            UpdateSurface();
            return mSurface is not null;
        }
    }

    public bool IsStopped { get; set; }

    protected internal override void OnEnabled()
    {
        mAll.Add(this);
        mLastTransformPosition = Transform.Position;
        PlaceOnMesh(mPositionOffMesh ?? GetPositionUnderObject());
    }

    protected internal override void OnDisabled()
    {
        mAll.Remove(this);
        ResetPath();
        mPositionOffMesh = null;
        mSurface = null;
    }

    /// <summary>Sets the destination. Returns false if the agent is off the mesh or finds no path.</summary>
    public bool SetDestination(Vector3 target)
    {
        UpdateSurface();
        mTarget = target;
        if (mSurface is null)
            return false;
        return FindPath();
    }

    public void ResetPath()
    {
        mPath.Clear();
        mIsWaitingForPath = false;
        mNextWaypoint = 0;
        mReachableEnd = null;
        Velocity = default;
    }

    /// <summary>Moves the agent along the surface by an offset. It slides along the walls in its way.</summary>
    public void Move(Vector3 offset)
    {
        if (!IsOnMesh)
            return;
        SlideTo(mWalker.MapPosition + NavGeometry.ToMap(offset));
        if (UpdatePosition)
            WriteTransform();
    }

    internal static void Reset()
    {
        mAll.Clear();
        mWaiting.Clear();
    }

    internal static void UpdateAll()
    {
        mSearchesLeft = MAX_SEARCHES_PER_FRAME;
        while (mSearchesLeft > 0 && mWaiting.TryDequeue(out NavAgent? next))
        {
            // This lowers the number of remaining searches, unless the agent doesn't need a path any more.
            Guard.Run(next, static agent => agent.FindRequestedPath());
        }
        Guard.RunEach(mAll, static agent => agent.Advance(Time.Delta));
    }

    private void Advance(float seconds)
    {
        if (!IsAwake)
            return;
        if (UpdatePosition && Transform.Position != mLastTransformPosition)
            FollowTransform();
        UpdateSurface();
        if (mSurface is null || seconds <= 0)
            return;

        Vector2 oldPosition = mWalker.MapPosition;
        if (IsStopped)
            Velocity = default;
        else if (HasPath)
            FollowPath(seconds);
        else if (Velocity != default)
            SlowDown(seconds);
        if (UpdateRotation)
            TurnTowards(mWalker.MapPosition - oldPosition, seconds);
        if (UpdatePosition)
            WriteTransform();
    }

    /// <summary>Returns the point of the ground above which the object stands or floats.</summary>
    private Vector3 GetPositionUnderObject() => Transform.Position - Vector3.UnitY * BaseOffset;

    /// <summary>Puts the agent where other code has moved the object.</summary>
    private void FollowTransform()
    {
        mLastTransformPosition = Transform.Position;
        Vector3 position = GetPositionUnderObject();
        if (mSurface is not null && Vector3.Distance(position, mWalker.Position) < POSITION_TOLERANCE)
            return;
        PlaceOnMesh(position);
        if (HasPath)
            FindPath();
    }

    /// <summary>
    /// Updates the agent's position and path if the mesh has changed, or if the scene has another mesh now.
    /// </summary>
    private void UpdateSurface()
    {
        if (!IsAwake)
            return;
        NavSurface? surface = NavMesh.UpdateAndGetSurface(Areas);
        (NavSurface? knownSurface, int knownVersion) = mKnownSurface;
        if (knownSurface == surface && knownVersion == (surface?.Version ?? 0))
            return;

        // The agent is off the mesh, or the scene has another mesh now. PlaceOnMesh also updates mKnownSurface.
        if (mSurface is null || surface is null || knownSurface != surface)
        {
            if (mSurface is not null)
                PlaceOnMesh(mWalker.Position);
            else
                PlaceOnMesh(mPositionOffMesh ?? GetPositionUnderObject());
            if (HasPath)
                FindPath();
            return;
        }

        // Only the ground has changed.
        Vector2 oldPosition = mWalker.MapPosition;
        ReplaceOldPolygon();
        mKnownSurface = (surface, surface.Version);
        if (!HasPath || mIsWaitingForPath)
            return;
        bool hasMoved = oldPosition != mWalker.MapPosition;
        if (hasMoved || surface.MustSearchAgain(mPath, mWalker.MapPosition, mNextWaypoint, since: knownVersion))
            RequestPath();
    }

    /// <summary>Puts the agent onto another polygon if its own one was replaced because the mesh has changed.</summary>
    private void ReplaceOldPolygon()
    {
        if (mWalker.Polygon.IsReplaced)
            PlaceOnMesh(mWalker.Position);
    }

    private void RequestPath()
    {
        mIsWaitingForPath = true;
        // Search at once if no other agent is waiting and this frame isn't at its limit.
        if (mWaiting.Count == 0 && mSearchesLeft > 0)
            FindRequestedPath();
        else
            mWaiting.Enqueue(this);
    }

    private void FindRequestedPath()
    {
        UpdateSurface();
        // While the agent was waiting, it may have arrived or received another destination.
        if (!mIsWaitingForPath || !HasPath)
            return;
        mSearchesLeft--;
        FindPath();
    }

    /// <summary>
    /// Puts the agent onto the nearest point of the mesh. If the mesh is too far away, the agent stays off the mesh and
    /// loses its path.
    /// </summary>
    private void PlaceOnMesh(Vector3 position)
    {
        NavSurface? surface = NavMesh.UpdateAndGetSurface(Areas);
        NavWalker? walker = null;
        if (surface is not null)
            walker = NavMesh.CreateWalker(surface, position, MAX_MESH_DISTANCE);
        // Remember the surface even if the agent isn't on it, to notice when the scene gets another one.
        mKnownSurface = (surface, surface?.Version ?? 0);
        if (walker is null)
        {
            mSurface = null;
            mWalker = default;
            mPositionOffMesh = position;
            ResetPath();
            return;
        }
        mSurface = surface;
        mWalker = walker.Value;
        mPositionOffMesh = null;
    }

    private void SlideTo(Vector2 target)
    {
        if (Vector2.Distance(target, mWalker.MapPosition) < POSITION_TOLERANCE)
            return;
        mWalker.Slide(target);
        if (HasPath)
            FindPath();
    }

    private bool FindPath()
    {
        mIsWaitingForPath = false;
        mNextWaypoint = 0;
        mReachableEnd = null;
        bool isFound = NavMesh.FindPath(mSurface!, mWalker, mTarget, mPath);
        if (!isFound)
            return false;
        mReachableEnd = mPath.Corners[^1];
        // The waypoint 0 is the start of the path.
        mNextWaypoint = 1;
        return true;
    }

    private void FollowPath(float seconds)
    {
        float remainingDistance = Math.Max(0, RemainingDistance - StoppingDistance);
        float speed = Math.Min(Speed, Velocity.Length() + Acceleration * seconds);
        // Brake early enough to stop at the end: the braking distance is v² / 2a.
        speed = Math.Min(speed, MathF.Sqrt(2 * Acceleration * remainingDistance));

        // The distance that the agent still has to move in this frame.
        float remainingStep = Math.Min(speed * seconds, remainingDistance);
        Vector3 oldPosition = mWalker.Position;
        while (HasPath)
        {
            NavWaypoint next = mPath.Waypoints[mNextWaypoint];
            float distance = Vector2.Distance(mWalker.MapPosition, next.MapPosition);
            if (distance > remainingStep)
            {
                // Up to the next waypoint, the path lies in the polygon of the previous one. The agent's own polygon
                // may be smaller, because obstacles may have cut it since then.
                Vector2 toNext = next.MapPosition - mWalker.MapPosition;
                Vector2 target = mWalker.MapPosition + toNext * (remainingStep / distance);
                MoveTo(mPath.Waypoints[mNextWaypoint - 1].Polygon, target);
                break;
            }
            bool hasReachedNext = MoveTo(next.Polygon, next.MapPosition);
            if (!hasReachedNext)
                break;
            remainingStep -= distance;
            mNextWaypoint++;
            // The agent has arrived. From now on it has no path.
            if (mNextWaypoint >= mPath.Waypoints.Count)
                mNextWaypoint = 0;
        }
        ReplaceOldPolygon();

        Vector3 movement = mWalker.Position - oldPosition;
        bool isMoving = HasPath && movement != default;
        Velocity = isMoving ? Vector3.Normalize(movement) * speed : default;
    }

    /// <summary>Moves the agent to a point of its path. Returns false if a new wall has stopped it.</summary>
    private bool MoveTo(NavPolygon polygon, Vector2 position)
    {
        // The path may be out of date, so look for walls.
        if (mIsWaitingForPath)
            return mWalker.WalkStraight(position, out _);
        mWalker = new(polygon, position);
        return true;
    }

    private void SlowDown(float seconds)
    {
        float speed = Velocity.Length();
        mWalker.Slide(mWalker.MapPosition + NavGeometry.ToMap(Velocity) * seconds);
        Velocity *= Math.Max(0, speed - Acceleration * seconds) / speed;
    }

    private void TurnTowards(Vector2 direction, float seconds)
    {
        if (direction.LengthSquared() < POSITION_TOLERANCE * POSITION_TOLERANCE)
            return;
        Quaternion target = Angles.LookRotation(new(direction.X, 0, direction.Y), Vector3.UnitY);
        Quaternion current = Transform.Rotation;
        float angle = Angles.GetAngle(current, target);
        float maxAngle = AngularSpeed * seconds;
        Transform.Rotation = angle <= maxAngle ? target : Quaternion.Slerp(current, target, maxAngle / angle);
    }

    private void WriteTransform()
    {
        Transform.Position = mWalker.Position + Vector3.UnitY * BaseOffset;
        mLastTransformPosition = Transform.Position;
    }
}
