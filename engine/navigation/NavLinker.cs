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
    /// <summary>Where the surface covers less of the turn than this, a wall's end lies in a nook; no way turns there.</summary>
    private const float NOOK = MathF.PI - 0.02f;

    private readonly List<NavLink> mLinks = [];
    private readonly List<(Vector2, Vector2)> mWalls = [];
    private readonly List<NavPolygon> mFan = [];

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
            for (int edge = 0; edge < polygon.Map.Length; edge++) LinkEdge(polygon, edge, neighbours);
            polygon.Links = [.. mLinks];
            polygon.Walls = [.. mWalls];
        }
        foreach (NavPolygon polygon in polygons)
        {
            foreach (NavLink link in polygon.Links)
            {
                if (link.RightCorner < 0) MarkCorner(polygon, link.Right);
                if (link.LeftCorner < 0) MarkCorner(polygon, link.Left);
            }
        }
    }

    private void LinkEdge(NavPolygon polygon, int edge, List<NavPolygon> neighbours)
    {
        int first = mLinks.Count;
        foreach (NavPolygon other in neighbours)
        {
            if (other == polygon) continue;
            for (int i = 0; i < other.Map.Length; i++)
                if (FindLink(polygon, edge, other, i) is { } link) mLinks.Add(link);
        }
        Vector2 start = polygon.Map[edge], end = polygon.End(edge);
        mLinks.Sort(first, mLinks.Count - first, Comparer<NavLink>.Create((a, b) =>
            Vector2.DistanceSquared(a.Right, start).CompareTo(Vector2.DistanceSquared(b.Right, start))));
        Vector2 open = start;
        for (int i = first; i < mLinks.Count; i++)
        {
            AddWall(open, mLinks[i].Right, end - start);
            if (Vector2.Dot(mLinks[i].Left - open, end - start) > 0) open = mLinks[i].Left;
        }
        AddWall(open, end, end - start);
    }

    private void AddWall(Vector2 right, Vector2 left, Vector2 along)
    {
        if (Vector2.Dot(left - right, along) > NavPolygon.TOUCH * along.Length()) mWalls.Add((right, left));
    }

    private NavLink? FindLink(NavPolygon polygon, int edge, NavPolygon other, int otherEdge)
    {
        Vector2 start = polygon.Map[edge], c = other.Map[otherEdge], d = other.End(otherEdge);
        Vector2 along = polygon.End(edge) - start;
        float length = along.Length();
        along /= length;
        float atC = Vector2.Dot(c - start, along), atD = Vector2.Dot(d - start, along);
        // The neighbour's edge runs the other way.
        if (atC - atD < NARROWEST) return null;
        float from = Math.Max(0, atD), to = Math.Min(length, atC);
        if (to - from < NARROWEST) return null;

        float gapC = NavPolygon.Cross(c - start, along), gapD = NavPolygon.Cross(d - start, along);
        if (Math.Abs(At(from, gapC, gapD)) > GAP || Math.Abs(At(to, gapC, gapD)) > GAP) return null;

        float riseFrom = Rise(from), riseTo = Rise(to);
        if (!KeepLow(ref from, ref to, riseFrom, riseTo) || to - from < NARROWEST) return null;
        return new(other, edge, start + along * from, start + along * to);

        float At(float place, float valueC, float valueD) => valueD + (valueC - valueD) * (place - atD) / (atC - atD);
        float Rise(float place) =>
            other.HeightAt(start + along * place) - polygon.HeightAt(start + along * place);
    }

    /// <summary>Keeps the part in which the rise, which changes evenly, is no more than a step.</summary>
    private bool KeepLow(ref float from, ref float to, float riseFrom, float riseTo)
    {
        float low = Math.Min(riseFrom, riseTo), high = Math.Max(riseFrom, riseTo);
        float limit = step + GAP;
        if (low > limit || high < -limit) return false;
        if (high - low < 1e-6f) return true;
        float start = from, length = to - from;
        float a = Math.Clamp((-limit - riseFrom) / (riseTo - riseFrom), 0, 1);
        float b = Math.Clamp((limit - riseFrom) / (riseTo - riseFrom), 0, 1);
        from = start + length * Math.Min(a, b);
        to = start + length * Math.Max(a, b);
        return true;
    }

    /// <summary>If a point is a wall's end around which a way may turn, all links that end there get its number.</summary>
    private void MarkCorner(NavPolygon polygon, Vector2 point)
    {
        if (AngleAround(polygon, point) < NOOK || !mFan.Exists(around => IsWallsEnd(around, point))) return;
        int corner = CornerCount++;
        foreach (NavPolygon around in mFan)
        {
            foreach (NavLink link in around.Links)
            {
                if (Vector2.Distance(link.Right, point) <= NavPolygon.TOUCH) link.RightCorner = corner;
                if (Vector2.Distance(link.Left, point) <= NavPolygon.TOUCH) link.LeftCorner = corner;
            }
        }
    }

    private static bool IsWallsEnd(NavPolygon polygon, Vector2 point)
    {
        foreach ((Vector2 right, Vector2 left) in polygon.Walls)
            if (Vector2.Distance(right, point) <= NavPolygon.TOUCH || Vector2.Distance(left, point) <= NavPolygon.TOUCH)
                return true;
        return false;
    }

    /// <summary>Goes around a point, over all polygons that touch it, and sums up their shares of the turn.</summary>
    public float AngleAround(NavPolygon polygon, Vector2 point)
    {
        mFan.Clear();
        mFan.Add(polygon);
        float angle = 0;
        for (int i = 0; i < mFan.Count; i++)
        {
            angle += mFan[i].AngleAt(point);
            foreach (NavLink link in mFan[i].Links)
                if (!mFan.Contains(link.To)
                    && NavPolygon.DistanceToLine(link.Right, link.Left, point) <= NavPolygon.TOUCH)
                    mFan.Add(link.To);
        }
        return angle;
    }
}
