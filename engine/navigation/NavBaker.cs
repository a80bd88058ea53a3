namespace Engine;

/// <summary>What a walker can do, and so which ground belongs to the mesh.</summary>
public record NavBakeSettings
{
    /// <summary>The steepest ground, in degrees.</summary>
    public float Slope { get; init; } = 45;
    /// <summary>The highest edge that isn't a wall.</summary>
    public float Step { get; init; } = 0.4f;
    /// <summary>The room that is left along walls.</summary>
    public float Radius { get; init; } = 0.3f;
}

/// <summary>
/// Makes a navigation mesh out of the triangles of walkable ground. Nothing is sampled: heights come from the
/// triangles' own planes, and borders stay as smooth as they were made.
/// </summary>
public static class NavBaker
{
    /// <summary>Square metres; smaller islands are leftovers that nobody could stand on.</summary>
    private const float SMALLEST_ISLAND = 0.5f;
    /// <summary>The room around a wall's end is cut with this turn between its corners, at most.</summary>
    private const float WIDEST_TURN = MathF.PI / 2;

    /// <param name="triangles">Three corners each, clockwise from above.</param>
    public static NavMesh Bake(IReadOnlyList<Vector3> triangles, NavBakeSettings settings)
    {
        float step = settings.Step;
        List<NavPolygon> ground = NavMerger.MergeFlat(FindGround(triangles, settings.Slope), step);
        var surface = new NavSurface(NavMerger.Merge(ground, step), step);
        if (settings.Radius > 0)
        {
            LeaveRoom(surface, settings);
            surface = new(NavTiler.Tile(new(DropLeftovers(surface), step)), step);
        }
        return new(surface, settings.Radius);
    }

    private static IEnumerable<NavPolygon> FindGround(IReadOnlyList<Vector3> triangles, float slope)
    {
        // A little steeper passes: rounding mustn't make holes in an even slope.
        float least = MathF.Cos((slope + 0.1f) * (MathF.PI / 180));
        for (int i = 0; i + 2 < triangles.Count; i += 3)
        {
            Vector3 a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
            Vector3 normal = Vector3.Cross(b - a, c - a);
            var facet = new NavFacet([a, c, b]);
            if (normal.Y < least * normal.Length() || NavCutter.IsNarrow(facet.Map))
                continue;
            yield return new(facet.Map, [facet]);
        }
    }

    /// <summary>Takes away what lies nearer to a wall than the radius.</summary>
    private static void LeaveRoom(NavSurface surface, NavBakeSettings settings)
    {
        var strips = new List<NavCut>();
        var ends = new List<NavCut>();
        foreach (NavPolygon polygon in surface.Polygons)
        {
            foreach ((Vector2 right, Vector2 left) in polygon.Walls)
            {
                Vector2 way = Vector2.Normalize(left - right), inside = NavMap.LeftOf(way) * settings.Radius;
                strips.Add(CutAt(polygon, [right, left, left + inside, right + inside], settings.Step));
                if (surface.FindNextWall(polygon, left) is not { } next)
                    continue;
                Vector2 nextWay = Vector2.Normalize(next.Left - next.Right);
                // Where walls stand out, a gap is left between their strips.
                float turn = -MathF.Atan2(NavMap.Cross(way, nextWay), Vector2.Dot(way, nextWay));
                if (turn < -3.1f)
                    turn += 2 * MathF.PI;
                if (turn < 0.01f)
                    continue;
                ends.Add(CutAt(polygon, RoomAround(left, nextWay, turn, settings.Radius), settings.Step));
            }
        }
        var everywhere = new Bounds(default, new(float.MaxValue / 4));
        surface.Cut(everywhere, [.. strips, .. ends]);
    }

    /// <summary>The part of a disc, with corners instead of an arc, between the strips of two walls.</summary>
    /// <param name="nextWay">The direction of the second wall.</param>
    /// <param name="turn">By how much it turns away from the first one, in radians.</param>
    private static Vector2[] RoomAround(Vector2 end, Vector2 nextWay, float turn, float radius)
    {
        int corners = (int)MathF.Ceiling(turn / WIDEST_TURN - 0.01f);
        float part = turn / corners;
        Vector2 inside = NavMap.LeftOf(nextWay);
        var outline = new List<Vector2> { end, end + inside * radius };
        for (int i = 0; i < corners; i++)
            outline.Add(end + Turn(inside, part * (i + 0.5f)) * (radius / MathF.Cos(part / 2)));
        outline.Add(end + Turn(inside, turn) * radius);
        return [.. outline];
    }

    private static Vector2 Turn(Vector2 way, float angle) => Vector2.Transform(way, Matrix3x2.CreateRotation(angle));

    private static NavCut CutAt(NavPolygon polygon, Vector2[] outline, float step)
    {
        Vector3 min = new(float.PositiveInfinity), max = new(float.NegativeInfinity);
        foreach (Vector2 corner in outline)
        {
            min = Vector3.Min(min, polygon.PointAt(corner));
            max = Vector3.Max(max, polygon.PointAt(corner));
        }
        return new(outline, Bounds.FromMinMax(min - Vector3.UnitY * step, max + Vector3.UnitY * step));
    }

    private static IEnumerable<NavPolygon> DropLeftovers(NavSurface surface) =>
        from polygon in surface.Polygons
        group polygon by polygon.Island into island
        where island.Sum(polygon => NavMap.Area(polygon.Map)) >= SMALLEST_ISLAND
        from polygon in island
        select new NavPolygon(polygon.Map, NavMerger.FindGround(polygon.Map, polygon.Ground));
}
