namespace Engine;

/// <summary>
/// The polygons of a navigation mesh, linked with their neighbours and sorted for searches. The ground under obstacles
/// is cut out of the polygons as long as the obstacles are there.
/// </summary>
internal sealed class NavSurface
{
    /// <summary>For <see cref="FindNearest"/>: searches the whole surface instead of a single island.</summary>
    public const int ALL_ISLANDS = -1;

    /// <summary>A point that lies outside a border by less than this, in metres, is still on the surface.</summary>
    private const float TOLERANCE = 1e-4f;
    private const int MAX_CHANGES = 64;

    private readonly NavPolygon[] mBakedPolygons;
    /// <summary>
    /// The pieces of each baked polygon that remain around obstacles; null for a polygon that no obstacle touches.
    /// </summary>
    private readonly NavPolygon[]?[] mPieces;
    private readonly BoundsTree mTree;
    private readonly NavLinker mLinker;
    private readonly List<NavPolygon> mOpenPolygons = [];
    /// <summary>
    /// The regions of the latest changes. The change that led to a version is at the index "version % MAX_CHANGES".
    /// </summary>
    private readonly Bounds[] mChanges = new Bounds[MAX_CHANGES];

    /// <param name="step">The largest difference in height, in metres, between polygons that are linked.</param>
    public NavSurface(IEnumerable<NavPolygon> polygons, float step)
    {
        mBakedPolygons = [.. polygons];
        mPieces = new NavPolygon[]?[mBakedPolygons.Length];
        mTree = new(Array.ConvertAll(mBakedPolygons, polygon => polygon.Bounds));
        mLinker = new(step);
        Step = step;
        Link([.. mBakedPolygons]);
    }

    public float Step { get; }
    /// <summary>Increases with every change of the polygons.</summary>
    public int Version { get; private set; }
    public int CornerCount => mLinker.CornerCount;
    /// <summary>The polygons as they were baked, without obstacles.</summary>
    public IReadOnlyList<NavPolygon> BakedPolygons => mBakedPolygons;
    /// <summary>The current polygons, after obstacles were cut out.</summary>
    public IEnumerable<NavPolygon> CurrentPolygons => Enumerable.Range(0, mBakedPolygons.Length).SelectMany(EnumeratePieces);

    /// <summary>
    /// Finds the nearest point of the surface. Returns its polygon, or null if no point is within reach.
    /// </summary>
    /// <param name="island">The number of the only island to search, as in <see cref="NavPolygon.Island"/>, or
    /// <see cref="ALL_ISLANDS"/>.</param>
    public NavPolygon? FindNearest(Vector3 point, float reach, int island, out Vector3 nearest)
    {
        var search = new NearestPoint(this, point, reach, island);
        mTree.Visit(ref search);
        nearest = search.NearestPosition;
        return search.Polygon;
    }

    /// <summary>
    /// Finds the nearest point of a wall, and the direction of the wall. Returns false if there are no walls.
    /// </summary>
    public bool FindNearestWall(Vector3 point, out Vector3 nearest, out Vector2 along)
    {
        var search = new NearestWall(this, point);
        mTree.Visit(ref search);
        nearest = search.NearestPosition;
        along = search.Direction;
        // The search lowers its limit when it finds a wall.
        return search.Limit < float.MaxValue;
    }

    /// <summary>
    /// Returns the wall that begins where one of a polygon's walls ends; null if there is none. The surface is on the
    /// left of each wall.
    /// </summary>
    public (Vector2 Right, Vector2 Left)? FindNextWall(NavPolygon polygon, Vector2 end) =>
        mLinker.FindNextWall(polygon, end);

    /// <summary>Adds all current polygons whose bounds touch a box to a list.</summary>
    public void FindTouching(Bounds box, List<NavPolygon> into)
    {
        var touched = new TouchedItems(box, []);
        mTree.Visit(ref touched);
        foreach (int index in touched.Items)
            foreach (NavPolygon piece in EnumeratePieces(index))
                if (piece.Bounds.Intersects(box))
                    into.Add(piece);
    }

    /// <summary>Cuts the polygons in a region again, with the current obstacles.</summary>
    public void UpdateCuts(Bounds region, IReadOnlyList<NavCut> cuts)
    {
        var touched = new TouchedItems(region, []);
        mTree.Visit(ref touched);
        if (touched.Items.Count == 0)
            return;

        Bounds changed = mBakedPolygons[touched.Items[0]].Bounds;
        foreach (int index in touched.Items)
        {
            changed = changed.Union(mBakedPolygons[index].Bounds);
            // Replace the pieces of the polygon. Without obstacles, its only piece is the baked polygon itself, which can be
            // among both the old and the new pieces. So mark the new ones last.
            foreach (NavPolygon oldPiece in GetPieces(index))
                oldPiece.IsReplaced = true;
            mPieces[index] = SplitPolygon(mBakedPolygons[index], cuts);
            foreach (NavPolygon newPiece in GetPieces(index))
                newPiece.IsReplaced = false;
        }

        var polygons = new List<NavPolygon>();
        FindTouching(changed, polygons);
        // This increases the version.
        Link(polygons);
        mChanges[Version % MAX_CHANGES] = region;
    }

    /// <summary>
    /// True if the path must be searched again, because the surface has changed since the version "since".
    /// </summary>
    /// <param name="position">The position that the agent has reached on the path.</param>
    /// <param name="nextWaypoint">The index of the next waypoint after that position.</param>
    public bool MustSearchAgain(NavPath path, Vector2 position, int nextWaypoint, int since)
    {
        // If the target couldn't be reached, any change may make it reachable. If there were too many changes, the
        // oldest ones are no longer stored, and they may affect any path.
        if (path.Status != NavPathStatus.Complete || Version - since > MAX_CHANGES)
            return true;
        for (int version = since + 1; version <= Version; version++)
            if (path.IsAffectedBy(mChanges[version % MAX_CHANGES], position, nextWaypoint))
                return true;
        return false;
    }

    /// <summary>Returns the pieces of a polygon that remain after the cuts; null if no cut touches it.</summary>
    private static NavPolygon[]? SplitPolygon(NavPolygon polygon, IReadOnlyList<NavCut> cuts)
    {
        List<Vector2[]> pieces = [polygon.Outline];
        bool isWhole = true;
        foreach (NavCut cut in cuts)
        {
            if (!cut.Box.Intersects(polygon.Bounds))
                continue;
            List<Vector2[]> remaining = [];
            foreach (Vector2[] piece in pieces)
            {
                // This adds what remains of the piece, or the whole piece if the cut doesn't touch it.
                bool isCut = NavCutter.Subtract(piece, cut.Outline, remaining);
                if (isCut)
                    isWhole = false;
            }
            pieces = remaining;
        }
        return isWhole ? null : [.. pieces.Select(outline => new NavPolygon(outline, polygon.Ground))];
    }

    private void Link(List<NavPolygon> polygons)
    {
        mLinker.Link(polygons, FindTouching);
        mLinker.RenumberCornersIfNeeded(CurrentPolygons);
        FindIslands();
        Version++;
    }

    private void FindIslands()
    {
        foreach (NavPolygon polygon in CurrentPolygons)
            polygon.Island = -1;
        int island = 0;
        foreach (NavPolygon start in CurrentPolygons)
        {
            if (start.Island >= 0)
                continue;
            mOpenPolygons.Add(start);
            start.Island = island;
            while (mOpenPolygons.Count > 0)
            {
                NavPolygon polygon = mOpenPolygons[^1];
                mOpenPolygons.RemoveAt(mOpenPolygons.Count - 1);
                foreach (NavLink link in polygon.Links)
                {
                    if (link.Neighbour.Island >= 0)
                        continue;
                    link.Neighbour.Island = island;
                    mOpenPolygons.Add(link.Neighbour);
                }
            }
            island++;
        }
    }

    private ReadOnlySpan<NavPolygon> GetPieces(int index) => mPieces[index] ?? mBakedPolygons.AsSpan(index, 1);

    private IEnumerable<NavPolygon> EnumeratePieces(int index) => mPieces[index] ?? [mBakedPolygons[index]];

    private readonly struct TouchedItems(Bounds box, List<int> items) : IBoundsVisitor
    {
        public List<int> Items => items;
        public float Limit => 0;
        public float DistanceTo(in Bounds other) => other.Intersects(box) ? 0 : float.PositiveInfinity;
        public void Visit(int item) => items.Add(item);
    }

    /// <summary>
    /// Finds the nearest point of the surface. The distance to ground straight below or above counts half. Otherwise,
    /// above a slope, the result would lie uphill, although an entity that jumps or flies hasn't moved sideways.
    /// </summary>
    private struct NearestPoint(NavSurface surface, Vector3 point, float reach, int island) : IBoundsVisitor
    {
        public NavPolygon? Polygon { get; private set; }
        public Vector3 NearestPosition { get; private set; }
        public float Limit { get; private set; } = float.MaxValue;

        public readonly float DistanceTo(in Bounds box)
        {
            Vector3 outside = Vector3.Max(Vector3.Abs(point - box.Center) - box.Extents, Vector3.Zero);
            float distance = outside.Length();
            if (distance > reach)
                return float.PositiveInfinity;
            bool isOver = outside.X == 0 && outside.Z == 0;
            return isOver ? distance / 2 : distance;
        }

        public void Visit(int item)
        {
            foreach (NavPolygon polygon in surface.GetPieces(item))
            {
                if (island >= 0 && polygon.Island != island)
                    continue;
                Vector2 position = NavGeometry.ToMap(point);
                bool isOver = NavGeometry.GetDistanceOutside(polygon.Outline, position) <= TOLERANCE;
                Vector3 nearest = isOver ? polygon.GetGroundPoint(position) : polygon.FindNearestOnBorder(position);
                float distance = Vector3.Distance(nearest, point);
                if (distance > reach)
                    continue;
                // Prefer the ground straight below the point. On a slope, another point uphill may be nearer.
                if (isOver)
                    distance /= 2;
                if (distance >= Limit)
                    continue;
                Limit = distance;
                Polygon = polygon;
                NearestPosition = nearest;
            }
        }
    }

    private struct NearestWall(NavSurface surface, Vector3 point) : IBoundsVisitor
    {
        public Vector3 NearestPosition { get; private set; }
        public Vector2 Direction { get; private set; }
        public float Limit { get; private set; } = float.MaxValue;

        public readonly float DistanceTo(in Bounds box) =>
            Vector3.Max(Vector3.Abs(point - box.Center) - box.Extents, Vector3.Zero).Length();

        public void Visit(int item)
        {
            foreach (NavPolygon polygon in surface.GetPieces(item))
            {
                foreach ((Vector2 right, Vector2 left) in polygon.Walls)
                {
                    Vector3 nearest = polygon.GetGroundPoint(NavGeometry.FindNearestOnLine(right, left, NavGeometry.ToMap(point)));
                    float distance = Vector3.Distance(nearest, point);
                    if (distance >= Limit)
                        continue;
                    Limit = distance;
                    NearestPosition = nearest;
                    Direction = Vector2.Normalize(left - right);
                }
            }
        }
    }
}

/// <summary>An outline that is cut out of the surface, for example around an obstacle.</summary>
/// <param name="Box">Only the ground inside this box is cut.</param>
internal sealed record NavCut(Vector2[] Outline, Bounds Box);
