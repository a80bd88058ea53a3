namespace Engine;

/// <summary>
/// Finds out where polygons lie side by side: which parts of their borders lead on, and to where, and which are walls.
/// Neighbours needn't share their corners, and may lie a step apart in height.
/// </summary>
internal sealed class NavLinker(float step)
{
    /// <summary>A gap that may lie between neighbours, from rounding.</summary>
    private const float GAP = 0.002f;
    private const float NARROWEST = 0.002f;

    private readonly List<NavLink> mLinks = [];
    private readonly List<(Vector2, Vector2)> mWalls = [];
    private readonly List<NavPolygon> mFan = [];
    private readonly List<float> mBends = [];
    private int mMostCorners;

    /// <summary>Above the numbers of all corners.</summary>
    public int CornerCount { get; private set; }

    /// <param name="near">Gives all polygons whose boxes touch a box.</param>
    public void Link(List<NavPolygon> polygons, Action<Bounds, List<NavPolygon>> near)
    {
        var neighbours = new List<NavPolygon>();
        foreach (NavPolygon polygon in polygons)
        {
            neighbours.Clear();
            Bounds box = polygon.Bounds;
            near(box with { Extents = box.Extents + new Vector3(GAP, step, GAP) }, neighbours);
            mLinks.Clear();
            mWalls.Clear();
            for (int edge = 0; edge < polygon.Map.Length; edge++)
                LinkEdge(polygon, edge, neighbours);
            polygon.Links = [.. mLinks];
            polygon.Walls = [.. mWalls];
        }
        foreach (NavPolygon polygon in polygons)
        {
            foreach (NavLink link in polygon.Links)
            {
                if (link.RightCorner < 0)
                    MarkCorner(polygon, link.Right);
                if (link.LeftCorner < 0)
                    MarkCorner(polygon, link.Left);
            }
        }
    }

    /// <summary>Changes leave numbers behind that no corner has any more. When these are most of them, all get new ones.</summary>
    public void Renumber(IEnumerable<NavPolygon> polygons)
    {
        if (CornerCount < mMostCorners)
            return;
        var numbers = new Dictionary<int, int> { [-1] = -1 };
        foreach (NavLink link in polygons.SelectMany(polygon => polygon.Links))
        {
            link.RightCorner = NumberOf(link.RightCorner);
            link.LeftCorner = NumberOf(link.LeftCorner);
        }
        CornerCount = numbers.Count - 1;
        mMostCorners = CornerCount * 2;

        int NumberOf(int corner)
        {
            numbers.TryAdd(corner, numbers.Count - 1);
            return numbers[corner];
        }
    }

    /// <summary>The wall that goes on where one ends, along the border with the surface on its left.</summary>
    public (Vector2 Right, Vector2 Left)? FindNextWall(NavPolygon polygon, Vector2 end)
    {
        GoAround(polygon, end);
        foreach (NavPolygon around in mFan)
            foreach ((Vector2 right, Vector2 left) wall in around.Walls)
                if (NavMap.Touches(wall.right, end))
                    return wall;
        return null;
    }

    private void LinkEdge(NavPolygon polygon, int edge, List<NavPolygon> neighbours)
    {
        int first = mLinks.Count;
        foreach (NavPolygon other in neighbours)
        {
            if (other == polygon)
                continue;
            for (int i = 0; i < other.Map.Length; i++)
                AddLinks(polygon, edge, other, i);
        }
        Vector2 start = polygon.Map[edge], end = NavMap.End(polygon.Map, edge);
        mLinks.Sort(first, mLinks.Count - first, Comparer<NavLink>.Create((a, b) =>
            Vector2.DistanceSquared(a.Right, start).CompareTo(Vector2.DistanceSquared(b.Right, start))));
        Vector2 open = start;
        for (int i = first; i < mLinks.Count; i++)
        {
            AddWall(open, mLinks[i].Right, end - start);
            if (Vector2.Dot(mLinks[i].Left - open, end - start) > 0)
                open = mLinks[i].Left;
        }
        AddWall(open, end, end - start);
    }

    private void AddWall(Vector2 right, Vector2 left, Vector2 along)
    {
        if (Vector2.Dot(left - right, along) > NavMap.TOUCH * along.Length())
            mWalls.Add((right, left));
    }

    private void AddLinks(NavPolygon polygon, int edge, NavPolygon other, int otherEdge)
    {
        Vector2 start = polygon.Map[edge], c = other.Map[otherEdge], d = NavMap.End(other.Map, otherEdge);
        Vector2 along = NavMap.End(polygon.Map, edge) - start;
        float length = along.Length();
        along /= length;
        float atC = Vector2.Dot(c - start, along), atD = Vector2.Dot(d - start, along);
        // The neighbour's edge runs the other way.
        if (atC - atD < NARROWEST)
            return;
        float from = Math.Max(0, atD), to = Math.Min(length, atC);
        if (to - from < NARROWEST)
            return;

        float gapC = NavMap.Cross(c - start, along), gapD = NavMap.Cross(d - start, along);
        if (Math.Abs(Gap(from)) > GAP || Math.Abs(Gap(to)) > GAP)
            return;
        FindBends(polygon, start, along, from, to);
        FindBends(other, start, along, from, to);
        mBends.Sort();
        AddLowParts(polygon, edge, other, start, along, from, to);
        mBends.Clear();

        float Gap(float place) => gapD + (gapC - gapD) * (place - atD) / (atC - atD);
    }

    /// <summary>The places along a line between which the ground runs straight.</summary>
    private void FindBends(NavPolygon polygon, Vector2 start, Vector2 along, float from, float to)
    {
        if (polygon.Ground.Length == 1)
            return;
        foreach (NavFacet facet in polygon.Ground)
        {
            foreach (Vector2 corner in facet.Map)
            {
                float place = Vector2.Dot(corner - start, along), aside = NavMap.Cross(corner - start, along);
                if (place > from && place < to && Math.Abs(aside) < GAP)
                    mBends.Add(place);
            }
        }
    }

    /// <summary>Links what has no more than a step between the two sides.</summary>
    private void AddLowParts(
        NavPolygon polygon, int edge, NavPolygon other, Vector2 start, Vector2 along, float from, float to)
    {
        mBends.Add(to);
        float highest = Math.Abs(Rise(from));
        foreach (float bend in mBends)
            highest = Math.Max(highest, Math.Abs(Rise(bend)));

        float at = from, begin = from, end = from;
        foreach (float next in mBends)
        {
            (float low, float high) = FindLow(Rise(at), Rise(next));
            if (high > low)
            {
                float lowBegin = at + (next - at) * low;
                if (lowBegin > end)
                {
                    Add(begin, end);
                    begin = lowBegin;
                }
                end = at + (next - at) * high;
            }
            at = next;
        }
        Add(begin, end);

        float Rise(float place) =>
            other.HeightAt(start + along * place) - polygon.HeightAt(start + along * place);

        void Add(float right, float left)
        {
            if (left - right >= NARROWEST)
                mLinks.Add(new(other, edge, start + along * right, start + along * left, highest));
        }
    }

    /// <summary>The part, as shares of the whole, in which a rise that changes evenly is no more than a step.</summary>
    private (float From, float To) FindLow(float rise, float nextRise)
    {
        float limit = step + GAP;
        if (Math.Abs(nextRise - rise) < 1e-6f)
            return Math.Abs(rise) <= limit ? (0, 1) : default;
        float a = Math.Clamp((-limit - rise) / (nextRise - rise), 0, 1);
        float b = Math.Clamp((limit - rise) / (nextRise - rise), 0, 1);
        return (Math.Min(a, b), Math.Max(a, b));
    }

    /// <summary>
    /// If a point is a wall's end around which a way may turn, all links that end there get its number.
    /// </summary>
    private void MarkCorner(NavPolygon polygon, Vector2 point)
    {
        GoAround(polygon, point);
        if (!mFan.Exists(around => IsWallsEnd(around, point)))
            return;
        int corner = CornerCount++;
        foreach (NavPolygon around in mFan)
        {
            foreach (NavLink link in around.Links)
            {
                if (NavMap.Touches(link.Right, point))
                    link.RightCorner = corner;
                if (NavMap.Touches(link.Left, point))
                    link.LeftCorner = corner;
            }
        }
    }

    private static bool IsWallsEnd(NavPolygon polygon, Vector2 point)
    {
        foreach ((Vector2 right, Vector2 left) in polygon.Walls)
            if (NavMap.Touches(right, point) || NavMap.Touches(left, point))
                return true;
        return false;
    }

    /// <summary>Collects all polygons that can be reached around a point without leaving it.</summary>
    private void GoAround(NavPolygon polygon, Vector2 point)
    {
        mFan.Clear();
        mFan.Add(polygon);
        for (int i = 0; i < mFan.Count; i++)
            foreach (NavLink link in mFan[i].Links)
                if (!mFan.Contains(link.To) && NavMap.Touches(link.Right, link.Left, point))
                    mFan.Add(link.To);
    }
}
