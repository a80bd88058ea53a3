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
/// Makes a navigation mesh out of the triangles of walkable ground. Nothing is sampled: the polygons lie in the planes of
/// the triangles, so heights are exact and borders stay as smooth as they were made.
/// </summary>
public static class NavBaker
{
    /// <summary>Square metres; smaller islands are leftovers that nobody could stand on.</summary>
    private const float SMALLEST_ISLAND = 0.5f;
    private const float REFLEX = MathF.PI + 0.05f;

    /// <param name="triangles">Three corners each, clockwise from above.</param>
    public static NavMesh Bake(IReadOnlyList<Vector3> triangles, NavBakeSettings settings)
    {
        List<Vector3[]> ground = NavMerger.Merge(FindGround(triangles, settings.Slope), settings.Step);
        var surface = new NavSurface(ground, settings.Step);
        if (settings.Radius > 0) LeaveRoom(surface, settings);
        List<Vector3[]> polygons = NavMerger.Merge(DropLeftovers(surface), settings.Step);
        return new(new(polygons, settings.Step), settings.Radius);
    }

    private static List<Vector3[]> FindGround(IReadOnlyList<Vector3> triangles, float slope)
    {
        var ground = new List<Vector3[]>();
        // A little steeper passes: rounding mustn't make holes in an even slope.
        float least = MathF.Cos((slope + 0.1f) * (MathF.PI / 180));
        for (int i = 0; i + 2 < triangles.Count; i += 3)
        {
            Vector3 a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
            Vector3 normal = Vector3.Cross(b - a, c - a);
            if (normal.Length() > 1e-7f && normal.Y >= least * normal.Length()) ground.Add([a, c, b]);
        }
        return ground;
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
                Vector2 along = Vector2.Normalize(left - right);
                Vector2 inside = new Vector2(-along.Y, along.X) * settings.Radius;
                Vector2[] strip = [right, left, left + inside, right + inside];
                strips.Add(CutAt(polygon, strip, settings.Step));
                // Walls meet at angles that leave a gap between their strips only where they stand out.
                foreach (Vector2 end in strip.AsSpan(0, 2))
                    if (surface.AngleAround(polygon, end) > REFLEX)
                        ends.Add(CutAt(polygon, NavCutter.Grow([end], settings.Radius), settings.Step));
            }
        }
        var everywhere = new Bounds(default, new(float.MaxValue / 4));
        surface.Cut(everywhere, [.. strips, .. ends]);
    }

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

    private static IEnumerable<Vector3[]> DropLeftovers(NavSurface surface) =>
        from polygon in surface.Polygons
        group polygon by polygon.Island into island
        where island.Sum(polygon => polygon.Area) >= SMALLEST_ISLAND
        from polygon in island
        select polygon.Corners;
}
