namespace Engine;

/// <summary>Joins neighbours as long as they stay convex: fewer polygons are searched faster.</summary>
internal static class NavMerger
{
    /// <summary>How far, in metres, a corner may lie off the plane or the line that it is taken for.</summary>
    private const float FLAT = 0.0005f;

    /// <summary>Joins what lies in one plane, into new facets.</summary>
    public static List<NavPolygon> MergeFlat(IEnumerable<NavPolygon> polygons, float step) =>
        Merge(polygons, step, (a, b) => a.Ground[0].LiesIn(b.Ground[0], FLAT) && b.Ground[0].LiesIn(a.Ground[0], FLAT),
            (map, a, _) => [a.Ground[0].Spread(map)]);

    /// <summary>Joins over bends in the ground, but not over steps.</summary>
    public static List<NavPolygon> Merge(IEnumerable<NavPolygon> polygons, float step) =>
        Merge(polygons, step, (_, _) => true, (map, a, b) => FindGround(map, a.Ground.Union(b.Ground)));

    /// <summary>The facets that lie under an outline; a new one where all lie in one plane.</summary>
    public static NavFacet[] FindGround(Vector2[] map, IEnumerable<NavFacet> facets)
    {
        NavFacet[] ground = [.. facets.Where(facet => NavCutter.Overlap(facet.Map, map))];
        // An outline that is hardly wider than a facet's border may overlap none for sure.
        if (ground.Length == 0)
            return [.. facets];
        return Array.TrueForAll(ground, facet => facet.LiesIn(ground[0], FLAT)) ? [ground[0].Spread(map)] : ground;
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
            foreach (NavPolygon polygon in surface.Whole)
            {
                if (!done.Add(polygon))
                    continue;
                NavPolygon result = polygon;
                foreach (NavLink link in polygon.Links.OrderByDescending(l => Vector2.Distance(l.Left, l.Right)))
                {
                    if (link.Rise > FLAT || done.Contains(link.To) || !fits(polygon, link.To))
                        continue;
                    if (Join(polygon, link) is not { } map)
                        continue;
                    result = new(map, findGround(map, polygon, link.To));
                    done.Add(link.To);
                    break;
                }
                merged.Add(result);
            }
            return merged;
        }
    }

    /// <summary>The outline of both; null unless they share a whole edge and it is convex.</summary>
    private static Vector2[]? Join(NavPolygon polygon, NavLink link)
    {
        Vector2[] a = polygon.Map, b = link.To.Map;
        int edge = link.Edge, back = Array.FindIndex(b, corner => IsSame(corner, NavMap.End(a, edge)));
        if (back < 0 || !IsSame(NavMap.End(b, back), a[edge]))
            return null;
        var corners = new List<Vector2>();
        for (int i = 1; i <= a.Length; i++)
            corners.Add(a[(edge + i) % a.Length]);
        for (int i = 2; i < b.Length; i++)
            corners.Add(b[(back + i) % b.Length]);
        return Straighten(corners);
    }

    /// <summary>Drops corners in the middle of a line; null when one turns inwards.</summary>
    private static Vector2[]? Straighten(List<Vector2> corners)
    {
        for (int i = corners.Count - 1; i >= 0 && corners.Count > 2; i--)
        {
            Vector2 before = corners[i == 0 ? ^1 : i - 1], after = corners[(i + 1) % corners.Count];
            // How far the corner lies outside of the line between its neighbours.
            float outside = NavMap.Cross(corners[i] - before, Vector2.Normalize(after - before));
            if (outside < -FLAT)
                return null;
            if (outside < FLAT)
                corners.RemoveAt(i);
        }
        return corners.Count > 2 ? [.. corners] : null;
    }

    private static bool IsSame(Vector2 a, Vector2 b) => Vector2.Distance(a, b) < FLAT;
}
