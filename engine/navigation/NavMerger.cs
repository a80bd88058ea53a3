namespace Engine;

/// <summary>Joins neighbours that lie in one plane, as long as they stay convex: fewer polygons are searched faster.</summary>
internal static class NavMerger
{
    /// <summary>How far, in metres, a corner may lie off the plane or the line that it is taken for.</summary>
    private const float FLAT = 0.0005f;

    public static List<Vector3[]> Merge(IEnumerable<Vector3[]> polygons, float step)
    {
        List<Vector3[]> now = [.. polygons];
        int before;
        do
        {
            before = now.Count;
            now = MergePairs(new(now, step));
        }
        while (now.Count < before);
        return now;
    }

    private static List<Vector3[]> MergePairs(NavSurface surface)
    {
        var merged = new List<Vector3[]>();
        var done = new HashSet<NavPolygon>();
        foreach (NavPolygon polygon in surface.Whole)
        {
            if (!done.Add(polygon)) continue;
            Vector3[]? joined = null;
            foreach (NavLink link in polygon.Links.OrderByDescending(link => Vector2.Distance(link.Left, link.Right)))
            {
                if (done.Contains(link.To)) continue;
                joined = Join(polygon, link);
                if (joined is null) continue;
                done.Add(link.To);
                break;
            }
            merged.Add(joined ?? polygon.Corners);
        }
        return merged;
    }

    /// <summary>Null unless both share a whole edge and make one flat convex polygon.</summary>
    private static Vector3[]? Join(NavPolygon polygon, NavLink link)
    {
        NavPolygon other = link.To;
        int edge = link.Edge, back = Array.FindIndex(other.Map, corner => IsSame(corner, polygon.End(edge)));
        if (back < 0 || !IsSame(other.End(back), polygon.Map[edge])) return null;
        if (!LiesIn(polygon, other) || !LiesIn(other, polygon)) return null;

        var corners = new List<Vector3>();
        for (int i = 1; i <= polygon.Corners.Length; i++)
            corners.Add(polygon.Corners[(edge + i) % polygon.Corners.Length]);
        for (int i = 2; i < other.Corners.Length; i++)
            corners.Add(other.Corners[(back + i) % other.Corners.Length]);
        return Straighten(corners);
    }

    /// <summary>Drops corners in the middle of a line; null when one turns inwards.</summary>
    private static Vector3[]? Straighten(List<Vector3> corners)
    {
        for (int i = corners.Count - 1; i >= 0 && corners.Count > 2; i--)
        {
            Vector2 before = NavPolygon.Flat(corners[i == 0 ? ^1 : i - 1]), at = NavPolygon.Flat(corners[i]);
            Vector2 after = NavPolygon.Flat(corners[(i + 1) % corners.Count]);
            float turn = NavPolygon.Cross(Vector2.Normalize(after - before), at - before);
            // How far the corner lies outside of the line between its neighbours.
            if (turn > FLAT) return null;
            if (turn > -FLAT) corners.RemoveAt(i);
        }
        return corners.Count > 2 ? [.. corners] : null;
    }

    private static bool LiesIn(NavPolygon polygon, NavPolygon plane) =>
        Array.TrueForAll(polygon.Corners, corner => Math.Abs(plane.HeightAt(NavPolygon.Flat(corner)) - corner.Y) < FLAT);

    private static bool IsSame(Vector2 a, Vector2 b) => Vector2.Distance(a, b) < FLAT;
}
