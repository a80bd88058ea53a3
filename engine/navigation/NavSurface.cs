namespace Engine;

/// <summary>
/// The polygons of a navigation mesh, linked and sorted for queries. Outlines can be cut out of them and given back.
/// </summary>
internal sealed class NavSurface
{
    /// <summary>A point that lies beyond a border by less is still on the surface.</summary>
    private const float HAIR = 1e-4f;
    private const int REMEMBERED_CHANGES = 64;

    private readonly NavPolygon[] mWhole;
    /// <summary>What cuts have left of a polygon; null where none touches it.</summary>
    private readonly NavPolygon[]?[] mPieces;
    private readonly BoundsTree mTree;
    private readonly NavLinker mLinker;
    private readonly List<NavPolygon> mFlood = [];
    private readonly Bounds[] mChanges = new Bounds[REMEMBERED_CHANGES];

    /// <param name="step">The height that the polygons' borders may differ by and still be passable.</param>
    public NavSurface(IEnumerable<NavPolygon> polygons, float step)
    {
        mWhole = [.. polygons];
        mPieces = new NavPolygon[]?[mWhole.Length];
        mTree = new(Array.ConvertAll(mWhole, polygon => polygon.Bounds));
        mLinker = new(step);
        Step = step;
        Link([.. mWhole]);
    }

    public float Step { get; }
    /// <summary>Grows with every change of the polygons.</summary>
    public int Version { get; private set; }
    public int CornerCount => mLinker.CornerCount;
    /// <summary>As they are baked.</summary>
    public IReadOnlyList<NavPolygon> Whole => mWhole;
    /// <summary>As they are now.</summary>
    public IEnumerable<NavPolygon> Polygons => Enumerable.Range(0, mWhole.Length).SelectMany(PiecesOf);

    /// <summary>The nearest point of the surface.</summary>
    /// <param name="island">The only one that counts; -1 for all.</param>
    public NavPolygon? FindNearest(Vector3 point, float reach, int island, out Vector3 nearest)
    {
        var search = new NearestPoint(this, point, reach, island);
        mTree.Visit(ref search);
        nearest = search.Found;
        return search.Polygon;
    }

    /// <summary>The nearest point of a wall, and the direction in which the wall runs.</summary>
    public bool FindNearestWall(Vector3 point, out Vector3 nearest, out Vector2 along)
    {
        var search = new NearestWall(this, point);
        mTree.Visit(ref search);
        nearest = search.Found;
        along = search.Along;
        return search.Limit < float.MaxValue;
    }

    /// <summary>The wall that goes on where one of a polygon's ends, with the surface on its left.</summary>
    public (Vector2 Right, Vector2 Left)? FindNextWall(NavPolygon polygon, Vector2 end) =>
        mLinker.FindNextWall(polygon, end);

    /// <summary>Adds the polygons whose boxes touch a box.</summary>
    public void FindTouching(Bounds box, List<NavPolygon> into)
    {
        var touched = new TouchedItems(box, []);
        mTree.Visit(ref touched);
        foreach (int index in touched.Items)
            foreach (NavPolygon piece in PiecesOf(index))
                if (piece.Bounds.Intersects(box))
                    into.Add(piece);
    }

    /// <summary>Cuts anew what lies in a box.</summary>
    public void Cut(Bounds region, IReadOnlyList<NavCut> cuts)
    {
        var touched = new TouchedItems(region, []);
        mTree.Visit(ref touched);
        if (touched.Items.Count == 0)
            return;
        Bounds changed = mWhole[touched.Items[0]].Bounds;
        foreach (int index in touched.Items)
        {
            changed = changed.Union(mWhole[index].Bounds);
            foreach (NavPolygon piece in PiecesAt(index))
                piece.IsGone = true;
            mPieces[index] = CutOut(mWhole[index], cuts);
            foreach (NavPolygon piece in PiecesAt(index))
                piece.IsGone = false;
        }
        var polygons = new List<NavPolygon>();
        FindTouching(changed, polygons);
        Link(polygons);
        mChanges[Version % REMEMBERED_CHANGES] = region;
    }

    /// <summary>Whether a way must be looked for anew because of what changed since a version.</summary>
    /// <param name="place">How far it was walked.</param>
    /// <param name="next">The entry of its trail after that place.</param>
    public bool HasChangedFor(NavPath path, Vector2 place, int next, int since)
    {
        // What can't be reached now may be anywhere.
        if (path.Status != NavPathStatus.Complete || Version - since > REMEMBERED_CHANGES)
            return true;
        for (int version = since + 1; version <= Version; version++)
            if (path.DependsOn(mChanges[version % REMEMBERED_CHANGES], place, next))
                return true;
        return false;
    }

    private static NavPolygon[]? CutOut(NavPolygon polygon, IReadOnlyList<NavCut> cuts)
    {
        List<Vector2[]> pieces = [polygon.Map];
        bool isWhole = true;
        foreach (NavCut cut in cuts)
        {
            if (!cut.Box.Intersects(polygon.Bounds))
                continue;
            List<Vector2[]> left = [];
            foreach (Vector2[] piece in pieces)
                isWhole &= !NavCutter.Subtract(piece, cut.Outline, left);
            pieces = left;
        }
        return isWhole ? null : [.. pieces.Select(map => new NavPolygon(map, polygon.Ground))];
    }

    private void Link(List<NavPolygon> polygons)
    {
        mLinker.Link(polygons, FindTouching);
        mLinker.Renumber(Polygons);
        FindIslands();
        Version++;
    }

    private void FindIslands()
    {
        foreach (NavPolygon polygon in Polygons)
            polygon.Island = -1;
        int island = 0;
        foreach (NavPolygon start in Polygons)
        {
            if (start.Island >= 0)
                continue;
            mFlood.Add(start);
            start.Island = island;
            while (mFlood.Count > 0)
            {
                NavPolygon polygon = mFlood[^1];
                mFlood.RemoveAt(mFlood.Count - 1);
                foreach (NavLink link in polygon.Links)
                {
                    if (link.To.Island >= 0)
                        continue;
                    link.To.Island = island;
                    mFlood.Add(link.To);
                }
            }
            island++;
        }
    }

    private ReadOnlySpan<NavPolygon> PiecesAt(int index) => mPieces[index] ?? mWhole.AsSpan(index, 1);

    private IEnumerable<NavPolygon> PiecesOf(int index) => mPieces[index] ?? [mWhole[index]];

    private readonly struct TouchedItems(Bounds box, List<int> items) : IBoundsVisitor
    {
        public List<int> Items => items;
        public float Limit => 0;
        public float DistanceTo(in Bounds other) => other.Intersects(box) ? 0 : float.PositiveInfinity;
        public void Visit(int item) => items.Add(item);
    }

    /// <summary>
    /// Ground straight below or above counts as half as far away: on a slope the nearest point in space lies uphill,
    /// and whoever jumps or flies there hasn't moved sideways.
    /// </summary>
    private struct NearestPoint(NavSurface surface, Vector3 point, float reach, int island) : IBoundsVisitor
    {
        public NavPolygon? Polygon { get; private set; }
        public Vector3 Found { get; private set; }
        public float Limit { get; private set; } = float.MaxValue;

        public readonly float DistanceTo(in Bounds box)
        {
            Vector3 outside = Vector3.Max(Vector3.Abs(point - box.Center) - box.Extents, Vector3.Zero);
            float distance = outside.Length();
            if (distance > reach)
                return float.PositiveInfinity;
            return outside.X == 0 && outside.Z == 0 ? distance / 2 : distance;
        }

        public void Visit(int item)
        {
            foreach (NavPolygon polygon in surface.PiecesAt(item))
            {
                if (island >= 0 && polygon.Island != island)
                    continue;
                Vector2 place = NavMap.Flat(point);
                bool isOver = NavMap.Beyond(polygon.Map, place) <= HAIR;
                Vector3 nearest = isOver ? polygon.PointAt(place) : polygon.NearestOnBorder(place);
                float distance = Vector3.Distance(nearest, point);
                if (distance > reach)
                    continue;
                if (isOver)
                    distance /= 2;
                if (distance >= Limit)
                    continue;
                Limit = distance;
                Polygon = polygon;
                Found = nearest;
            }
        }
    }

    private struct NearestWall(NavSurface surface, Vector3 point) : IBoundsVisitor
    {
        public Vector3 Found { get; private set; }
        public Vector2 Along { get; private set; }
        public float Limit { get; private set; } = float.MaxValue;

        public readonly float DistanceTo(in Bounds box) =>
            Vector3.Max(Vector3.Abs(point - box.Center) - box.Extents, Vector3.Zero).Length();

        public void Visit(int item)
        {
            foreach (NavPolygon polygon in surface.PiecesAt(item))
            {
                foreach ((Vector2 right, Vector2 left) in polygon.Walls)
                {
                    Vector3 nearest = polygon.PointAt(NavMap.NearestOnLine(right, left, NavMap.Flat(point)));
                    float distance = Vector3.Distance(nearest, point);
                    if (distance >= Limit)
                        continue;
                    Limit = distance;
                    Found = nearest;
                    Along = Vector2.Normalize(left - right);
                }
            }
        }
    }
}

/// <summary>Something that stands on the surface and takes its ground away.</summary>
/// <param name="Box">Only ground in it is taken away.</param>
internal sealed record NavCut(Vector2[] Outline, Bounds Box);
