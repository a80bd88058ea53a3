namespace Engine;

/// <summary>
/// Describes the entities that will walk on a navigation mesh. Ground that they can't reach isn't a part of the mesh.
/// </summary>
public record NavBakeSettings
{
    /// <summary>The steepest slope that can be walked on, in degrees.</summary>
    public float Slope { get; init; } = 45;
    /// <summary>The highest step that isn't a wall, in metres.</summary>
    public float Step { get; init; } = 0.4f;
    /// <summary>The distance that the mesh keeps from walls, in metres.</summary>
    public float Radius { get; init; } = 0.3f;
}

/// <summary>
/// Creates a navigation mesh from the triangles of the ground. The mesh has their exact heights and borders, because it
/// isn't sampled on a grid.
/// </summary>
public static class NavBaker
{
    /// <summary>
    /// The smallest area of an island, in square metres. An island is ground without a connection to other ground.
    /// Smaller ones are removed, because no entity could use them.
    /// </summary>
    private const float MIN_ISLAND_AREA = 0.5f;
    /// <summary>
    /// The largest angle, in radians, between two corners of the outline that <see cref="GetOutlineAroundWallEnd"/> returns, seen
    /// from the end of the wall.
    /// </summary>
    private const float MAX_CORNER_ANGLE = MathF.PI / 2;
    /// <summary>Two walls count as one straight wall if the angle between them, in radians, is less than this.</summary>
    private const float MIN_TURN = 0.01f;

    /// <param name="triangles">Three corners for each triangle, clockwise seen from above.</param>
    public static NavMesh Bake(IReadOnlyList<Vector3> triangles, NavBakeSettings settings)
    {
        // First join triangles of the same plane, and then also polygons with different slopes.
        float step = settings.Step;
        List<NavPolygon> ground = NavMerger.MergeCoplanar(FindWalkableGround(triangles, settings.Slope), step);
        var surface = new NavSurface(NavMerger.Merge(ground, step), step);
        if (settings.Radius <= 0)
            return new(surface, settings.Radius);

        // Cutting out the ground near walls leaves many small pieces. Replace them by fewer polygons.
        RemoveGroundNearWalls(surface, settings);
        var pieces = new NavSurface(RemoveSmallIslands(surface), step);
        surface = new(NavTiler.Tile(pieces), step);
        return new(surface, settings.Radius);
    }

    private static IEnumerable<NavPolygon> FindWalkableGround(IReadOnlyList<Vector3> triangles, float slope)
    {
        // Allow a slightly steeper slope. Otherwise rounding would make holes in ground that has exactly this slope.
        float minNormalY = MathF.Cos((slope + 0.1f) * (MathF.PI / 180));
        for (int i = 0; i + 2 < triangles.Count; i += 3)
        {
            Vector3 a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
            Vector3 normal = Vector3.Cross(b - a, c - a);
            bool isTooSteep = normal.Y < minNormalY * normal.Length();
            // The corners of a facet run counter-clockwise.
            var facet = new NavFacet([a, c, b]);
            if (isTooSteep || NavCutter.IsNarrow(facet.Outline))
                continue;
            yield return new(facet.Outline, [facet]);
        }
    }

    /// <summary>Removes the ground that is nearer to a wall than the radius.</summary>
    private static void RemoveGroundNearWalls(NavSurface surface, NavBakeSettings settings)
    {
        var strips = new List<NavCut>();
        var cornerGaps = new List<NavCut>();
        foreach (NavPolygon polygon in surface.CurrentPolygons)
        {
            foreach ((Vector2 right, Vector2 left) in polygon.Walls)
            {
                Vector2 direction = Vector2.Normalize(left - right);
                Vector2 inside = NavGeometry.GetLeftDirection(direction) * settings.Radius;
                strips.Add(CreateCut(polygon, [right, left, left + inside, right + inside], settings.Step));

                // The strips that are cut out along two walls leave a gap where the walls' corner points into the
                // walkable ground. Cut out this gap, too.
                if (surface.FindNextWall(polygon, left) is not { } next)
                    continue;
                Vector2 nextDirection = Vector2.Normalize(next.Left - next.Right);
                float turn = GetRightTurn(direction, nextDirection);
                bool hasGap = turn >= MIN_TURN;
                if (!hasGap)
                    continue;
                Vector2[] gap = GetOutlineAroundWallEnd(left, nextDirection, turn, settings.Radius);
                cornerGaps.Add(CreateCut(polygon, gap, settings.Step));
            }
        }
        // The box is large enough for every scene, but its size can still be calculated without an overflow.
        var everywhere = new Bounds(default, new(float.MaxValue / 4));
        surface.UpdateCuts(everywhere, [.. strips, .. cornerGaps]);
    }

    /// <summary>
    /// Returns the angle, in radians, by which the second direction turns to the right of the first one. The result is
    /// negative for a turn to the left. A turn by 180 degrees counts as one to the right, even with rounding errors.
    /// </summary>
    private static float GetRightTurn(Vector2 direction, Vector2 nextDirection)
    {
        float turn = -MathF.Atan2(NavGeometry.Cross(direction, nextDirection), Vector2.Dot(direction, nextDirection));
        return turn < -3.1f ? turn + 2 * MathF.PI : turn;
    }

    /// <summary>
    /// Returns the outline of the gap at a corner, between the strips that are cut out along two walls. The gap is a
    /// sector of a circle, but its outline has a few corners instead of an arc.
    /// </summary>
    /// <param name="nextDirection">The direction of the second wall.</param>
    /// <param name="turn">The angle, in radians, by which the second wall turns away from the first one.</param>
    private static Vector2[] GetOutlineAroundWallEnd(Vector2 end, Vector2 nextDirection, float turn, float radius)
    {
        // The gap is a sector of a circle around the end of the wall. Replace its arc by a few straight lines. The small
        // difference prevents an additional corner because of rounding errors.
        int cornerCount = (int)MathF.Ceiling(turn / MAX_CORNER_ANGLE - 0.01f);
        float cornerAngle = turn / cornerCount;
        // The corners lie outside the arc, so that the lines between them touch it.
        float cornerDistance = radius / MathF.Cos(cornerAngle / 2);
        // The walkable ground is to the left of a wall.
        Vector2 inside = NavGeometry.GetLeftDirection(nextDirection);
        var outline = new List<Vector2> { end, end + inside * radius };
        for (int i = 0; i < cornerCount; i++)
            outline.Add(end + Rotate(inside, cornerAngle * (i + 0.5f)) * cornerDistance);
        outline.Add(end + Rotate(inside, turn) * radius);
        return [.. outline];
    }

    private static Vector2 Rotate(Vector2 direction, float angle) => Vector2.Transform(direction, Matrix3x2.CreateRotation(angle));

    private static NavCut CreateCut(NavPolygon polygon, Vector2[] outline, float step)
    {
        Vector3 min = new(float.PositiveInfinity), max = new(float.NegativeInfinity);
        foreach (Vector2 corner in outline)
        {
            min = Vector3.Min(min, polygon.GetGroundPoint(corner));
            max = Vector3.Max(max, polygon.GetGroundPoint(corner));
        }
        // The ground beside the polygon can be a step higher or lower, and must be cut too.
        return new(outline, Bounds.FromMinMax(min - Vector3.UnitY * step, max + Vector3.UnitY * step));
    }

    private static IEnumerable<NavPolygon> RemoveSmallIslands(NavSurface surface) =>
        from polygon in surface.CurrentPolygons
        group polygon by polygon.Island into island
        where island.Sum(polygon => NavGeometry.GetArea(polygon.Outline)) >= MIN_ISLAND_AREA
        from polygon in island
        select new NavPolygon(polygon.Outline, NavMerger.FindFacets(polygon.Outline, polygon.Ground));
}
