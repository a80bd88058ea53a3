namespace Engine;

/// <summary>Joins neighbouring polygons if the result is convex. A search is faster with fewer polygons.</summary>
internal static class NavMerger
{
    /// <summary>
    /// A corner counts as a point of a plane or line if its distance from it, in metres, is less than this.
    /// </summary>
    private const float TOLERANCE = 0.0005f;

    /// <summary>Joins polygons that lie in the same plane. Each joined polygon gets a single new facet.</summary>
    public static List<NavPolygon> MergeCoplanar(IEnumerable<NavPolygon> polygons, float step) =>
        Merge(
            polygons,
            step,
            canJoin: (a, b) =>
                a.Ground[0].IsInPlaneOf(b.Ground[0], TOLERANCE) && b.Ground[0].IsInPlaneOf(a.Ground[0], TOLERANCE),
            findGround: (outline, a, _) => [a.Ground[0].WithOutline(outline)]);

    /// <summary>Joins polygons even if their slopes differ, but not across steps.</summary>
    public static List<NavPolygon> Merge(IEnumerable<NavPolygon> polygons, float step) =>
        Merge(
            polygons,
            step,
            canJoin: (_, _) => true,
            findGround: (outline, a, b) => FindFacets(outline, a.Ground.Union(b.Ground)));

    /// <summary>
    /// Returns the facets that lie under an outline. If they all lie in one plane, the result is a single new facet.
    /// </summary>
    public static NavFacet[] FindFacets(Vector2[] outline, IEnumerable<NavFacet> facets)
    {
        NavFacet[] ground = [.. facets.Where(facet => NavCutter.AreOverlapping(facet.Outline, outline))];
        // A very narrow outline may not clearly overlap any facet. Keep all facets then.
        if (ground.Length == 0)
            return [.. facets];
        bool isFlat = Array.TrueForAll(ground, facet => facet.IsInPlaneOf(ground[0], TOLERANCE));
        return isFlat ? [ground[0].WithOutline(outline)] : ground;
    }

    /// <param name="canJoin">Returns true if two neighbours may become one polygon.</param>
    /// <param name="findGround">Returns the facets for the common outline of two joined polygons.</param>
    private static List<NavPolygon> Merge(IEnumerable<NavPolygon> polygons, float step,
        Func<NavPolygon, NavPolygon, bool> canJoin, Func<Vector2[], NavPolygon, NavPolygon, NavFacet[]> findGround)
    {
        // Each round joins pairs. Continue until a round finds none.
        List<NavPolygon> merged = [.. polygons];
        int previousCount;
        do
        {
            previousCount = merged.Count;
            merged = MergePairs(new(merged, step));
        }
        while (merged.Count < previousCount);
        return merged;

        List<NavPolygon> MergePairs(NavSurface surface)
        {
            var result = new List<NavPolygon>();
            var done = new HashSet<NavPolygon>();
            foreach (NavPolygon polygon in surface.BakedPolygons)
            {
                if (!done.Add(polygon))
                    continue;
                NavPolygon joined = polygon;
                // Try the neighbour with the longest common border first.
                foreach (NavLink link in polygon.Links.OrderByDescending(link => Vector2.Distance(link.Left, link.Right)))
                {
                    NavPolygon neighbour = link.Neighbour;
                    if (link.HeightDifference > TOLERANCE || done.Contains(neighbour))
                        continue;
                    if (!canJoin(polygon, neighbour) || JoinOutlines(polygon, link) is not { } outline)
                        continue;
                    joined = new(outline, findGround(outline, polygon, neighbour));
                    done.Add(neighbour);
                    break;
                }
                result.Add(joined);
            }
            return result;
        }
    }

    /// <summary>
    /// Returns the common outline of two polygons; null if it isn't convex or they don't share a whole edge.
    /// </summary>
    private static Vector2[]? JoinOutlines(NavPolygon polygon, NavLink link)
    {
        Vector2[] a = polygon.Outline, b = link.Neighbour.Outline;
        // The common edge has opposite directions in the two outlines.
        int edgeOfA = link.Edge;
        int edgeOfB = Array.FindIndex(b, corner => IsSame(corner, NavGeometry.GetEdgeEnd(a, edgeOfA)));
        if (edgeOfB < 0 || !IsSame(NavGeometry.GetEdgeEnd(b, edgeOfB), a[edgeOfA]))
            return null;

        // All corners of the first polygon, beginning at the end of the common edge, and then the other corners of the
        // second one.
        var corners = new List<Vector2>();
        for (int i = 1; i <= a.Length; i++)
            corners.Add(a[(edgeOfA + i) % a.Length]);
        for (int i = 2; i < b.Length; i++)
            corners.Add(b[(edgeOfB + i) % b.Length]);
        return CreateConvexOutline(corners);
    }

    /// <summary>
    /// Returns an outline without the corners that lie on a straight line; null if the outline isn't convex.
    /// </summary>
    private static Vector2[]? CreateConvexOutline(List<Vector2> corners)
    {
        for (int i = corners.Count - 1; i >= 0 && corners.Count > 2; i--)
        {
            Vector2 previous = corners[i == 0 ? ^1 : i - 1], next = corners[(i + 1) % corners.Count];
            // The distance of the corner from the line between its neighbours, positive on the outside.
            float distance = NavGeometry.Cross(corners[i] - previous, Vector2.Normalize(next - previous));
            if (distance < -TOLERANCE)
                return null;
            if (distance < TOLERANCE)
                corners.RemoveAt(i);
        }
        return corners.Count > 2 ? [.. corners] : null;
    }

    private static bool IsSame(Vector2 a, Vector2 b) => Vector2.Distance(a, b) < TOLERANCE;
}
