namespace Engine;

/// <summary>
/// Cuts convex polygons with convex outlines. An outline is a line of points on the map, counter-clockwise.
/// </summary>
internal static class NavCutter
{
    /// <summary>Strips narrower than this are dropped; links reach over such gaps.</summary>
    private const float NARROWEST = 0.0005f;
    private const int ROUND_SIDES = 8;

    /// <summary>Adds what an outline leaves of a polygon; false when it leaves the whole.</summary>
    public static bool Subtract(Vector3[] polygon, ReadOnlySpan<Vector2> outline, List<Vector3[]> into)
    {
        int first = into.Count;
        Vector3[] rest = polygon;
        for (int i = 0; i < outline.Length; i++)
        {
            Vector2 a = outline[i], b = outline[i + 1 == outline.Length ? 0 : i + 1];
            Vector3[] outside = Clip(rest, b, a);
            if (!IsNarrow(outside)) into.Add(outside);
            rest = Clip(rest, a, b);
            if (!IsNarrow(rest)) continue;
            into.RemoveRange(first, into.Count - first);
            into.Add(polygon);
            return false;
        }
        return true;
    }

    /// <summary>The part of a polygon to the left of a line.</summary>
    public static Vector3[] Clip(Vector3[] polygon, Vector2 a, Vector2 b)
    {
        Vector2 along = Vector2.Normalize(b - a);
        var left = new List<Vector3>(polygon.Length + 1);
        for (int i = 0; i < polygon.Length; i++)
        {
            Vector3 at = polygon[i], next = polygon[i + 1 == polygon.Length ? 0 : i + 1];
            float side = NavPolygon.Cross(along, NavPolygon.Flat(at) - a);
            float nextSide = NavPolygon.Cross(along, NavPolygon.Flat(next) - a);
            if (side >= 0) Add(left, at);
            if (side * nextSide < 0) Add(left, Vector3.Lerp(at, next, side / (side - nextSide)));
        }
        if (left.Count > 1 && IsSame(left[0], left[^1])) left.RemoveAt(left.Count - 1);
        return [.. left];
    }

    /// <summary>The outline around points.</summary>
    public static Vector2[] Hull(List<Vector2> points)
    {
        points.Sort((a, b) => a.X != b.X ? a.X.CompareTo(b.X) : a.Y.CompareTo(b.Y));
        var hull = new List<Vector2>();
        for (int side = 0; side < 2; side++)
        {
            int first = hull.Count;
            foreach (Vector2 point in points)
            {
                while (hull.Count >= first + 2 && NavPolygon.Cross(hull[^1] - hull[^2], point - hull[^1]) <= 1e-7f)
                    hull.RemoveAt(hull.Count - 1);
                hull.Add(point);
            }
            // The last point begins the other side.
            hull.RemoveAt(hull.Count - 1);
            points.Reverse();
        }
        return [.. hull];
    }

    /// <summary>The outline around points that keeps a distance from all of them.</summary>
    public static Vector2[] Grow(IEnumerable<Vector2> points, float distance)
    {
        if (distance <= 0) return Hull([.. points]);
        float radius = distance / MathF.Cos(MathF.PI / ROUND_SIDES);
        var grown = new List<Vector2>();
        foreach (Vector2 point in points)
        {
            for (int i = 0; i < ROUND_SIDES; i++)
            {
                (float sin, float cos) = MathF.SinCos((i + 0.5f) * 2 * MathF.PI / ROUND_SIDES);
                grown.Add(point + new Vector2(cos, sin) * radius);
            }
        }
        return Hull(grown);
    }

    private static bool IsNarrow(Vector3[] polygon)
    {
        if (polygon.Length < 3) return true;
        Vector2 origin = NavPolygon.Flat(polygon[0]);
        float area = 0, longest = 0;
        for (int i = 0; i < polygon.Length; i++)
        {
            Vector2 at = NavPolygon.Flat(polygon[i]) - origin;
            Vector2 next = NavPolygon.Flat(polygon[i + 1 == polygon.Length ? 0 : i + 1]) - origin;
            area += NavPolygon.Cross(at, next) / 2;
            longest = Math.Max(longest, Vector2.Distance(at, next));
        }
        return area <= longest * NARROWEST;
    }

    private static void Add(List<Vector3> polygon, Vector3 point)
    {
        if (polygon.Count == 0 || !IsSame(polygon[^1], point)) polygon.Add(point);
    }

    private static bool IsSame(Vector3 a, Vector3 b) =>
        Vector2.DistanceSquared(NavPolygon.Flat(a), NavPolygon.Flat(b)) < 1e-8f;
}
