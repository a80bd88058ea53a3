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
            (a, b) => a.Ground[0].IsInPlaneOf(b.Ground[0], TOLERANCE) && b.Ground[0].IsInPlaneOf(a.Ground[0], TOLERANCE),
            (outline, a, _) => [a.Ground[0].WithOutline(outline)]);

    /// <summary>Joins polygons even if their slopes differ, but not across steps.</summary>
    public static List<NavPolygon> Merge(IEnumerable<NavPolygon> polygons, float step) =>
        Merge(polygons, step, (_, _) => true, (outline, a, b) => FindFacets(outline, a.Ground.Union(b.Ground)));

    /// <summary>
    /// Returns the facets that lie under an outline. If they all lie in one plane, the result is a single new facet.
    /// </summary>
    public static NavFacet[] FindFacets(Vector2[] outline, IEnumerable<NavFacet> facets)
    {
        NavFacet[] ground = [.. facets.Where(facet => NavCutter.AreOverlapping(facet.Outline, outline))];
        // A very narrow outline may not clearly overlap any facet. Keep all facets then.
        if (ground.Length == 0)
            return [.. facets];
        return Array.TrueForAll(ground, facet => facet.IsInPlaneOf(ground[0], TOLERANCE)) ? [ground[0].WithOutline(outline)] : ground;
    }

    private static List<NavPolygon> Merge(IEnumerable<NavPolygon> polygons, float step,
        Func<NavPolygon, NavPolygon, bool> fits, Func<Vector2[], NavPolygon, NavPolygon, NavFacet[]> findGround)
    {
        List<NavPolygon> now = [.. polygons];
        for (int before = int.MaxValue; now.Count < before;)
        {
            before = now.Count;
            now = MergePairs(new(now, step));
        }
        return now;

        List<NavPolygon> MergePairs(NavSurface surface)
        {
            var merged = new List<NavPolygon>();
            var done = new HashSet<NavPolygon>();
            foreach (NavPolygon polygon in surface.BakedPolygons)
            {
                if (!done.Add(polygon))
                    continue;
                NavPolygon result = polygon;
                foreach (NavLink link in polygon.Links.OrderByDescending(l => Vector2.Distance(l.Left, l.Right)))
                {
                    if (link.HeightDifference > TOLERANCE || done.Contains(link.Neighbour) || !fits(polygon, link.Neighbour))
                        continue;
                    if (JoinOutlines(polygon, link) is not { } outline)
                        continue;
                    result = new(outline, findGround(outline, polygon, link.Neighbour));
                    done.Add(link.Neighbour);
                    break;
                }
                merged.Add(result);
            }
            return merged;
        }
    }

    /// <summary>
    /// Returns the common outline of two polygons; null if it isn't convex or they don't share a whole edge.
    /// </summary>
    private static Vector2[]? JoinOutlines(NavPolygon polygon, NavLink link)
    {
        Vector2[] a = polygon.Outline, b = link.Neighbour.Outline;
        int edge = link.Edge, back = Array.FindIndex(b, corner => IsSame(corner, NavGeometry.GetEdgeEnd(a, edge)));
        if (back < 0 || !IsSame(NavGeometry.GetEdgeEnd(b, back), a[edge]))
            return null;
        var corners = new List<Vector2>();
        for (int i = 1; i <= a.Length; i++)
            corners.Add(a[(edge + i) % a.Length]);
        for (int i = 2; i < b.Length; i++)
            corners.Add(b[(back + i) % b.Length]);
        return RemoveStraightCorners(corners);
    }

    /// <summary>Removes corners that lie on a straight line. Returns null if the outline isn't convex.</summary>
    private static Vector2[]? RemoveStraightCorners(List<Vector2> corners)
    {
        for (int i = corners.Count - 1; i >= 0 && corners.Count > 2; i--)
        {
            Vector2 before = corners[i == 0 ? ^1 : i - 1], after = corners[(i + 1) % corners.Count];
            // The distance of the corner from the line between its neighbours, positive on the outside.
            float outside = NavGeometry.Cross(corners[i] - before, Vector2.Normalize(after - before));
            if (outside < -TOLERANCE)
                return null;
            if (outside < TOLERANCE)
                corners.RemoveAt(i);
        }
        return corners.Count > 2 ? [.. corners] : null;
    }

    private static bool IsSame(Vector2 a, Vector2 b) => Vector2.Distance(a, b) < TOLERANCE;
}
