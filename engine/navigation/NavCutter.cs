namespace Engine;

/// <summary>Cuts outlines out of outlines.</summary>
internal static class NavCutter
{
    /// <summary>Strips narrower than this are dropped; links reach over such gaps.</summary>
    private const float NARROWEST = 0.0005f;
    private const int ROUND_SIDES = 8;

    /// <summary>Adds what an outline leaves of a polygon; false when it leaves the whole.</summary>
    public static bool Subtract(Vector2[] polygon, ReadOnlySpan<Vector2> outline, List<Vector2[]> into)
    {
        int first = into.Count;
        Vector2[] rest = polygon;
        for (int i = 0; i < outline.Length; i++)
        {
            Vector2 a = outline[i], b = outline[(i + 1) % outline.Length];
            Vector2[] outside = Clip(rest, b, a);
            if (!IsNarrow(outside))
                into.Add(outside);
            rest = Clip(rest, a, b);
            if (!IsNarrow(rest))
                continue;
            into.RemoveRange(first, into.Count - first);
            into.Add(polygon);
            return false;
        }
        return true;
    }

    /// <summary>Whether two outlines share more than their borders.</summary>
    public static bool Overlap(Vector2[] a, Vector2[] b)
    {
        for (int i = 0; i < b.Length; i++)
        {
            a = Clip(a, b[i], NavMap.End(b, i));
            if (IsNarrow(a))
                return false;
        }
        return true;
    }

    /// <summary>The part of a polygon to the left of a line.</summary>
    public static Vector2[] Clip(Vector2[] polygon, Vector2 a, Vector2 b)
    {
        Vector2 along = Vector2.Normalize(b - a);
        var left = new List<Vector2>(polygon.Length + 1);
        for (int i = 0; i < polygon.Length; i++)
        {
            Vector2 at = polygon[i], next = NavMap.End(polygon, i);
            float side = NavMap.Cross(along, at - a);
            float nextSide = NavMap.Cross(along, next - a);
            if (side >= 0)
                Add(left, at);
            if (side * nextSide < 0)
                Add(left, Vector2.Lerp(at, next, side / (side - nextSide)));
        }
        if (left.Count > 1 && IsSame(left[0], left[^1]))
            left.RemoveAt(left.Count - 1);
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
                while (hull.Count >= first + 2 && NavMap.Cross(hull[^1] - hull[^2], point - hull[^1]) <= 1e-7f)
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
        if (distance <= 0)
            return Hull([.. points]);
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

    public static bool IsNarrow(Vector2[] polygon)
    {
        if (polygon.Length < 3)
            return true;
        float longest = 0;
        for (int i = 0; i < polygon.Length; i++)
            longest = Math.Max(longest, Vector2.Distance(polygon[i], NavMap.End(polygon, i)));
        return NavMap.Area(polygon) <= longest * NARROWEST;
    }

    private static void Add(List<Vector2> polygon, Vector2 point)
    {
        if (polygon.Count == 0 || !IsSame(polygon[^1], point))
            polygon.Add(point);
    }

    private static bool IsSame(Vector2 a, Vector2 b) =>
        Vector2.DistanceSquared(a, b) < 1e-8f;
}
