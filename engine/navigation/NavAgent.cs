namespace Engine;

/// <summary>Walks on the navigation mesh and never leaves it. It comes to stand exactly on its reachable end.</summary>
public sealed class NavAgent : Behaviour
{
    /// <summary>It steps onto the mesh from this far.</summary>
    private const float REACH = 10;
    /// <summary>What a position may lose on its way through the parents' transforms.</summary>
    private const float SAME_PLACE = 5e-5f;

    /// <summary>A wall that moves can be in many ways at once: so many are looked for anew in a frame.</summary>
    private const int MOST_SEARCHES = 16;

    private static readonly List<NavAgent> mAll = [];
    /// <summary>Those whose way has changed, in the order of their turns.</summary>
    private static readonly Queue<NavAgent> mWaiting = [];
    private static int mSearchesLeft;

    private readonly NavPath mPath = new();
    /// <summary>The one that it stands on, if any.</summary>
    private NavSurface? mSurface;
    private (NavSurface?, int) mKnown;
    private NavWalker mWalker;
    /// <summary>Where it is while it isn't on the mesh; null when the transform says so.</summary>
    private Vector3? mPlace;
    /// <summary>The transform's position as it was last taken notice of.</summary>
    private Vector3 mSeen;
    private Vector3 mTarget;
    private Vector3? mEnd;
    /// <summary>The next entry of the path's trail; 0 without a path.</summary>
    private int mNext;
    /// <summary>The ground has changed; until its turn comes it goes on, as far as walls let it.</summary>
    private bool mIsWaiting;

    /// <summary>Reads back as the reachable end, height included.</summary>
    [NotCopied]
    public Vector3 Destination
    {
        get
        {
            Settle();
            return mEnd ?? NextPosition;
        }
        set => SetDestination(value);
    }

    public float Speed { get; set; } = 3.5f;
    public float Acceleration { get; set; } = 8;
    /// <summary>Degrees a second.</summary>
    public float AngularSpeed { get; set; } = 120;
    public float StoppingDistance { get; set; }
    public float Radius { get; set; } = 0.5f;
    public float Height { get; set; } = 2;
    /// <summary>How high the object stands above the surface.</summary>
    public float BaseOffset { get; set; }
    public int Areas { get; set; } = NavMesh.ALL_AREAS;

    /// <summary>
    /// Where it is on the surface. Set, it walks there at once as far as walls let it. While the agent is disabled, it
    /// says where it will stand when it is enabled.
    /// </summary>
    [NotCopied]
    public Vector3 NextPosition
    {
        get
        {
            Settle();
            return mSurface is not null ? mWalker.Position : mPlace ?? Transform.Position;
        }
        set
        {
            Settle();
            // Whoever carried the object somewhere else, over a wall for example, means a step from there.
            if (IsAwake && Transform.Position != mSeen)
                FollowTransform();
            mSeen = Transform.Position;
            if (mSurface is not null)
                SlideTo(NavMap.Flat(value));
            else if (IsAwake)
                Place(value);
            else
                mPlace = value;
        }
    }

    /// <summary>Set by hand, it carries an agent without a path on until it has slowed down.</summary>
    [NotCopied]
    public Vector3 Velocity { get; set; }

    /// <summary>Whether the agent moves its object. Whoever else moves that moves the agent, too.</summary>
    public bool UpdatePosition { get; set; } = true;
    /// <summary>Whether the agent turns its object to where it goes.</summary>
    public bool UpdateRotation { get; set; } = true;
    public bool HasPath => mNext > 0;
    public NavPathStatus PathStatus => mPath.Status;
    /// <summary>The agent's own; it changes with the next destination.</summary>
    public NavPath Path => mPath;
    /// <summary>Along the path, heights left out.</summary>
    public float RemainingDistance
    {
        get
        {
            Settle();
            if (!HasPath)
                return 0;
            NavStation next = mPath.Trail[mNext];
            return Vector2.Distance(mWalker.Place, next.Place) + next.Left;
        }
    }

    public bool IsOnMesh
    {
        get
        {
            Settle();
            return mSurface is not null;
        }
    }

    public bool IsStopped { get; set; }

    protected internal override void OnEnabled()
    {
        mAll.Add(this);
        mSeen = Transform.Position;
        Place(mPlace ?? Transform.Position - Vector3.UnitY * BaseOffset);
    }

    protected internal override void OnDisabled()
    {
        mAll.Remove(this);
        ResetPath();
        mPlace = null;
        mSurface = null;
    }

    /// <summary>Begins to walk; false when the agent isn't on the mesh.</summary>
    public bool SetDestination(Vector3 target)
    {
        Settle();
        mTarget = target;
        return mSurface is not null && FindPath();
    }

    public void ResetPath()
    {
        mPath.Clear();
        mIsWaiting = false;
        mNext = 0;
        mEnd = null;
        Velocity = default;
    }

    /// <summary>A walk along the surface by an offset, stopped by walls.</summary>
    public void Move(Vector3 offset)
    {
        if (!IsOnMesh)
            return;
        SlideTo(mWalker.Place + NavMap.Flat(offset));
        if (UpdatePosition)
            WriteTransform();
    }

    internal static void Reset()
    {
        mAll.Clear();
        mWaiting.Clear();
    }

    internal static void MoveAll()
    {
        for (mSearchesLeft = MOST_SEARCHES; mSearchesLeft > 0 && mWaiting.TryDequeue(out NavAgent? first);)
            Guard.Run(first, static agent => agent.TakeTurn());
        Guard.Each(mAll, static agent => agent.Advance(Time.Delta));
    }

    private void Advance(float seconds)
    {
        if (!IsAwake)
            return;
        if (UpdatePosition && Transform.Position != mSeen)
            FollowTransform();
        Settle();
        if (mSurface is null || seconds <= 0)
            return;
        Vector2 before = mWalker.Place;
        if (IsStopped)
            Velocity = default;
        else if (HasPath)
            FollowPath(seconds);
        else if (Velocity != default)
            Coast(seconds);
        if (UpdateRotation)
            Turn(mWalker.Place - before, seconds);
        if (UpdatePosition)
            WriteTransform();
    }

    /// <summary>Somebody else moved the object.</summary>
    private void FollowTransform()
    {
        mSeen = Transform.Position;
        Vector3 place = mSeen - Vector3.UnitY * BaseOffset;
        if (mSurface is not null && Vector3.Distance(place, mWalker.Position) < SAME_PLACE)
            return;
        Place(place);
        if (HasPath)
            FindPath();
    }

    /// <summary>Takes notice of another mesh, or of one that has changed.</summary>
    private void Settle()
    {
        if (!IsAwake)
            return;
        NavSurface? surface = NavMesh.SurfaceOf(Areas);
        (NavSurface? known, int version) = mKnown;
        if (known == surface && version == (surface?.Version ?? 0))
            return;
        if (mSurface is null || surface is null || known != surface)
        {
            Place(mSurface is not null ? mWalker.Position : mPlace ?? Transform.Position - Vector3.UnitY * BaseOffset);
            if (HasPath)
                FindPath();
            return;
        }
        Vector2 place = mWalker.Place;
        StayOnSurface();
        mKnown = (surface, surface.Version);
        if (HasPath && !mIsWaiting
            && (place != mWalker.Place || surface.HasChangedFor(mPath, mWalker.Place, mNext, version)))
            AskForTurn();
    }

    /// <summary>Changes nothing unless the ground under it was cut anew.</summary>
    private void StayOnSurface()
    {
        if (mWalker.Polygon.IsGone)
            Place(mWalker.Position);
    }

    private void AskForTurn()
    {
        mIsWaiting = true;
        if (mWaiting.Count == 0 && mSearchesLeft > 0)
            TakeTurn();
        else
            mWaiting.Enqueue(this);
    }

    private void TakeTurn()
    {
        Settle();
        // It may have arrived, or been sent elsewhere.
        if (!mIsWaiting || !HasPath)
            return;
        mSearchesLeft--;
        FindPath();
    }

    private void Place(Vector3 position)
    {
        NavSurface? surface = NavMesh.SurfaceOf(Areas);
        NavWalker? found = surface is null ? null : NavMesh.Find(surface, position, REACH);
        mSurface = found is null ? null : surface;
        mKnown = (surface, surface?.Version ?? 0);
        mWalker = found ?? default;
        mPlace = found is null ? position : null;
        if (found is null)
            ResetPath();
    }

    private void SlideTo(Vector2 target)
    {
        if (Vector2.Distance(target, mWalker.Place) < SAME_PLACE)
            return;
        mWalker.Slide(target);
        if (HasPath)
            FindPath();
    }

    private bool FindPath()
    {
        mIsWaiting = false;
        mNext = 0;
        mEnd = null;
        if (!NavMesh.FindPath(mSurface!, mWalker, mTarget, mPath))
            return false;
        mEnd = mPath.Corners[^1];
        mNext = 1;
        return true;
    }

    private void FollowPath(float seconds)
    {
        float left = RemainingDistance - StoppingDistance;
        float speed = Math.Min(Speed, Velocity.Length() + Acceleration * seconds);
        // Slow enough to come to a halt at the end.
        speed = Math.Min(speed, MathF.Sqrt(2 * Acceleration * Math.Max(0, left)));
        float way = Math.Min(speed * seconds, Math.Max(0, left));
        Vector3 before = mWalker.Position;
        while (HasPath)
        {
            NavStation next = mPath.Trail[mNext];
            float distance = Vector2.Distance(mWalker.Place, next.Place);
            if (distance > way)
            {
                // Not the piece that a cut has left under it: the way leads on over others.
                GoTo(mPath.Trail[mNext - 1].Polygon, mWalker.Place + (next.Place - mWalker.Place) * (way / distance));
                break;
            }
            if (!GoTo(next.Polygon, next.Place))
                break;
            way -= distance;
            mNext = mNext + 1 < mPath.Trail.Count ? mNext + 1 : 0;
        }
        StayOnSurface();
        Vector3 moved = mWalker.Position - before;
        Velocity = HasPath && moved != default ? Vector3.Normalize(moved) * speed : default;
    }

    /// <summary>False when a wall that wasn't there before is in the way.</summary>
    private bool GoTo(NavPolygon polygon, Vector2 place)
    {
        if (mIsWaiting)
            return mWalker.Walk(place, out _);
        mWalker = new(polygon, place);
        return true;
    }

    private void Coast(float seconds)
    {
        float speed = Velocity.Length();
        mWalker.Slide(mWalker.Place + NavMap.Flat(Velocity) * seconds);
        Velocity *= Math.Max(0, speed - Acceleration * seconds) / speed;
    }

    private void Turn(Vector2 way, float seconds)
    {
        if (way.LengthSquared() < SAME_PLACE * SAME_PLACE)
            return;
        Quaternion goal = Angles.Look(new(way.X, 0, way.Y), Vector3.UnitY), now = Transform.Rotation;
        float angle = Angles.Between(now, goal), most = AngularSpeed * seconds;
        Transform.Rotation = angle <= most ? goal : Quaternion.Slerp(now, goal, most / angle);
    }

    private void WriteTransform()
    {
        Transform.Position = mWalker.Position + Vector3.UnitY * BaseOffset;
        mSeen = Transform.Position;
    }
}
