namespace Engine;

/// <summary>
/// A part of the walkable surface. It is convex on the map, so a straight line between two of its points never leaves
/// it. Its ground may have several slopes.
/// </summary>
internal sealed class NavPolygon
{
    public NavPolygon(Vector2[] outline, NavFacet[] ground)
    {
        Outline = outline;
        Ground = ground;
        float low = float.PositiveInfinity, high = float.NegativeInfinity;
        foreach (NavFacet facet in ground)
        {
            foreach (Vector3 corner in facet.Corners)
            {
                low = Math.Min(low, corner.Y);
                high = Math.Max(high, corner.Y);
            }
        }
        Vector2 min = outline[0], max = outline[0];
        foreach (Vector2 corner in outline)
        {
            min = Vector2.Min(min, corner);
            max = Vector2.Max(max, corner);
        }
        Bounds box = Bounds.FromMinMax(new(min.X, low, min.Y), new(max.X, high, max.Y));
        Bounds = box with { Extents = box.Extents + new Vector3(NavGeometry.SAME_POINT_DISTANCE) };
    }

    public Vector2[] Outline { get; }
    /// <summary>The facets of the ground under the polygon. They may extend beyond its border.</summary>
    public NavFacet[] Ground { get; }
    /// <summary>The bounds, a little enlarged so that they contain all points of the border.</summary>
    public Bounds Bounds { get; }
    public NavLink[] Links { get; set; } = [];
    /// <summary>
    /// The parts of the border that lead to no other polygon. Each has a right and a left end, as seen from inside the
    /// polygon.
    /// </summary>
    public (Vector2 Right, Vector2 Left)[] Walls { get; set; } = [];
    /// <summary>
    /// The number of the polygon's island. All polygons of an island can be reached from one another.
    /// </summary>
    public int Island { get; set; }
    /// <summary>
    /// True if obstacles have changed and other polygons have replaced this one. Its links are out of date then, but
    /// its heights are still right.
    /// </summary>
    public bool IsReplaced { get; set; }
    /// <summary>
    /// The index of the last crossing at which a path enters this polygon. Only <see cref="NavSearch"/> uses this
    /// value, while it writes a path.
    /// </summary>
    public int LastCrossing { get; set; }

    public Vector3 GetGroundPoint(Vector2 point) => new(point.X, GetHeight(point), point.Y);

    /// <summary>Returns the height of the facet under a point, or of the nearest facet if there is none.</summary>
    public float GetHeight(Vector2 point)
    {
        NavFacet nearest = Ground[0];
        if (Ground.Length == 1)
            return nearest.GetHeight(point);
        float smallestDistance = float.PositiveInfinity;
        foreach (NavFacet facet in Ground)
        {
            float distance = NavGeometry.GetDistanceOutside(facet.Outline, point);
            if (distance >= smallestDistance)
                continue;
            smallestDistance = distance;
            nearest = facet;
            bool isInside = distance <= 0;
            if (isInside)
                break;
        }
        return nearest.GetHeight(point);
    }

    /// <summary>Returns the nearest point of the border.</summary>
    public Vector3 FindNearestOnBorder(Vector2 position)
    {
        Vector2 nearest = default;
        float smallestDistance = float.PositiveInfinity;
        for (int i = 0; i < Outline.Length; i++)
        {
            Vector2 point = NavGeometry.FindNearestOnLine(Outline[i], NavGeometry.GetEdgeEnd(Outline, i), position);
            float distance = Vector2.DistanceSquared(point, position);
            if (distance >= smallestDistance)
                continue;
            smallestDistance = distance;
            nearest = point;
        }
        return GetGroundPoint(nearest);
    }
}

/// <summary>
/// A part of a polygon's border that leads to another polygon. It has a right and a left end, as seen from inside the
/// first polygon.
/// </summary>
/// <param name="heightDifference">The largest difference in height between the two polygons along this part.</param>
internal sealed class NavLink(
    NavPolygon neighbour, int edge, Vector2 right, Vector2 left, float heightDifference)
{
    public NavPolygon Neighbour { get; } = neighbour;
    public int Edge { get; } = edge;
    public Vector2 Right { get; } = right;
    public Vector2 Left { get; } = left;
    public float HeightDifference { get; } = heightDifference;
    /// <summary>
    /// The number of the corner at the right end; -1 if no wall ends there. Paths may only turn at the ends of walls.
    /// </summary>
    public int RightCorner { get; set; } = -1;
    public int LeftCorner { get; set; } = -1;
}
