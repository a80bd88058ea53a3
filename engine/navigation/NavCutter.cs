namespace Engine;

/// <summary>Geometry of convex outlines: subtracts, clips and expands them.</summary>
internal static class NavCutter
{
    /// <summary>
    /// Pieces that are narrower than this, in metres, are dropped. The polygons on both sides of such a narrow gap
    /// still count as neighbours.
    /// </summary>
    private const float MIN_WIDTH = 0.0005f;
    private const int CIRCLE_SIDES = 8;

    /// <summary>
    /// Adds the pieces of a polygon that remain after an outline is cut out of it. Returns false, and adds the whole
    /// polygon, if they don't overlap.
    /// </summary>
    public static bool Subtract(Vector2[] polygon, ReadOnlySpan<Vector2> outline, List<Vector2[]> into)
    {
        int oldCount = into.Count;
        // The part that may still overlap the outline. Each edge of the outline cuts off the piece on its outer side.
        Vector2[] inside = polygon;
        for (int i = 0; i < outline.Length; i++)
        {
            Vector2 a = outline[i], b = outline[(i + 1) % outline.Length];
            Vector2[] outside = GetPartLeftOf(inside, b, a);
            if (!IsNarrow(outside))
                into.Add(outside);
            inside = GetPartLeftOf(inside, a, b);
            // The polygon doesn't overlap the outline, so replace its pieces by the whole polygon.
            if (IsNarrow(inside))
            {
                into.RemoveRange(oldCount, into.Count - oldCount);
                into.Add(polygon);
                return false;
            }
        }
        return true;
    }

    /// <summary>True if two outlines overlap. A common border isn't enough.</summary>
    public static bool AreOverlapping(Vector2[] a, Vector2[] b)
    {
        // Cut off everything that lies outside an edge of the second outline. What remains is the common part.
        for (int i = 0; i < b.Length; i++)
        {
            a = GetPartLeftOf(a, b[i], NavGeometry.GetEdgeEnd(b, i));
            if (IsNarrow(a))
                return false;
        }
        return true;
    }

    /// <summary>Returns the part of a polygon to the left of a line, as seen from its start to its end.</summary>
    public static Vector2[] GetPartLeftOf(Vector2[] polygon, Vector2 lineStart, Vector2 lineEnd)
    {
        Vector2 direction = Vector2.Normalize(lineEnd - lineStart);
        var left = new List<Vector2>(polygon.Length + 1);
        for (int i = 0; i < polygon.Length; i++)
        {
            Vector2 corner = polygon[i], next = NavGeometry.GetEdgeEnd(polygon, i);
            // The distances from the line are positive on its left side.
            float distance = NavGeometry.Cross(direction, corner - lineStart);
            float nextDistance = NavGeometry.Cross(direction, next - lineStart);
            if (distance >= 0)
                AddUnlessSameAsLast(left, corner);
            bool isCrossingLine = distance * nextDistance < 0;
            if (isCrossingLine)
                AddUnlessSameAsLast(left, Vector2.Lerp(corner, next, distance / (distance - nextDistance)));
        }
        if (left.Count > 1 && IsSame(left[0], left[^1]))
            left.RemoveAt(left.Count - 1);
        return [.. left];
    }

    /// <summary>Returns the convex hull of some points.</summary>
    public static Vector2[] GetConvexHull(List<Vector2> points)
    {
        points.Sort((a, b) => a.X != b.X ? a.X.CompareTo(b.X) : a.Y.CompareTo(b.Y));
        var hull = new List<Vector2>();
        // First the lower side, from left to right, then the upper side back.
        for (int side = 0; side < 2; side++)
        {
            int sideStart = hull.Count;
            foreach (Vector2 point in points)
            {
                // Remove corners at which the outline doesn't turn to the left.
                while (hull.Count >= sideStart + 2 && NavGeometry.Cross(hull[^1] - hull[^2], point - hull[^1]) <= 1e-7f)
                    hull.RemoveAt(hull.Count - 1);
                hull.Add(point);
            }
            // The other side of the hull begins with this point again.
            hull.RemoveAt(hull.Count - 1);
            points.Reverse();
        }
        return [.. hull];
    }

    /// <summary>
    /// Returns a convex outline around all points that keeps at least this distance from each of them.
    /// </summary>
    public static Vector2[] GetExpandedHull(IEnumerable<Vector2> points, float distance)
    {
        if (distance <= 0)
            return GetConvexHull([.. points]);
        // Replace each point by a circle with a few sides. The sides have to keep the distance, not only the corners.
        float radius = distance / MathF.Cos(MathF.PI / CIRCLE_SIDES);
        var corners = new List<Vector2>();
        foreach (Vector2 point in points)
        {
            for (int i = 0; i < CIRCLE_SIDES; i++)
            {
                (float sin, float cos) = MathF.SinCos((i + 0.5f) * 2 * MathF.PI / CIRCLE_SIDES);
                corners.Add(point + new Vector2(cos, sin) * radius);
            }
        }
        return GetConvexHull(corners);
    }

    /// <summary>True if a polygon is narrower than <see cref="MIN_WIDTH"/>, or has no area at all.</summary>
    public static bool IsNarrow(Vector2[] polygon)
    {
        if (polygon.Length < 3)
            return true;
        float longestEdge = 0;
        for (int i = 0; i < polygon.Length; i++)
            longestEdge = Math.Max(longestEdge, Vector2.Distance(polygon[i], NavGeometry.GetEdgeEnd(polygon, i)));
        return NavGeometry.GetArea(polygon) <= longestEdge * MIN_WIDTH;
    }

    private static void AddUnlessSameAsLast(List<Vector2> polygon, Vector2 point)
    {
        if (polygon.Count == 0 || !IsSame(polygon[^1], point))
            polygon.Add(point);
    }

    private static bool IsSame(Vector2 a, Vector2 b) =>
        Vector2.DistanceSquared(a, b) < 1e-8f;
}
