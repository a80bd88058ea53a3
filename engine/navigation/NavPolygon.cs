namespace Engine;

/// <summary>
/// A piece of the walkable surface that is convex on the map, so that every point of it can be reached from every other
/// by a straight line. Its ground needn't be flat.
/// </summary>
internal sealed class NavPolygon
{
    public NavPolygon(Vector2[] map, NavFacet[] ground)
    {
        Map = map;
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
        Vector2 min = map[0], max = map[0];
        foreach (Vector2 corner in map)
        {
            min = Vector2.Min(min, corner);
            max = Vector2.Max(max, corner);
        }
        Bounds box = Bounds.FromMinMax(new(min.X, low, min.Y), new(max.X, high, max.Y));
        Bounds = box with { Extents = box.Extents + new Vector3(NavMap.TOUCH) };
    }

    public Vector2[] Map { get; }
    /// <summary>What it lies on; may reach beyond its border.</summary>
    public NavFacet[] Ground { get; }
    /// <summary>With a hair to spare, so that a point on the border is within.</summary>
    public Bounds Bounds { get; }
    public NavLink[] Links { get; set; } = [];
    /// <summary>The parts of its border where no way leads on, from right to left as seen from within.</summary>
    public (Vector2 Right, Vector2 Left)[] Walls { get; set; } = [];
    /// <summary>Polygons of one island can be reached from one another.</summary>
    public int Island { get; set; }
    /// <summary>A cut has put others into its place: its links mean nothing any more, its heights are right still.</summary>
    public bool IsGone { get; set; }
    /// <summary>For whoever works on the polygons at the moment.</summary>
    public int Mark { get; set; }

    public Vector3 PointAt(Vector2 point) => new(point.X, HeightAt(point), point.Y);

    public float HeightAt(Vector2 point)
    {
        NavFacet nearest = Ground[0];
        if (Ground.Length == 1)
            return nearest.HeightAt(point);
        float best = float.PositiveInfinity;
        foreach (NavFacet facet in Ground)
        {
            float beyond = NavMap.Beyond(facet.Map, point);
            if (beyond >= best)
                continue;
            best = beyond;
            nearest = facet;
            if (beyond <= 0)
                break;
        }
        return nearest.HeightAt(point);
    }

    /// <summary>The nearest point of the border.</summary>
    public Vector3 NearestOnBorder(Vector2 place)
    {
        Vector2 nearest = default;
        float best = float.PositiveInfinity;
        for (int i = 0; i < Map.Length; i++)
        {
            Vector2 found = NavMap.NearestOnLine(Map[i], NavMap.End(Map, i), place);
            float distance = Vector2.DistanceSquared(found, place);
            if (distance >= best)
                continue;
            best = distance;
            nearest = found;
        }
        return PointAt(nearest);
    }
}

/// <summary>A part of a polygon's border where the surface goes on, from right to left as seen from within.</summary>
/// <param name="rise">The largest difference in height along it.</param>
internal sealed class NavLink(NavPolygon to, int edge, Vector2 right, Vector2 left, float rise)
{
    public NavPolygon To { get; } = to;
    public int Edge { get; } = edge;
    public Vector2 Right { get; } = right;
    public Vector2 Left { get; } = left;
    public float Rise { get; } = rise;
    /// <summary>Where a way may turn around a wall's end, its number; otherwise -1.</summary>
    public int RightCorner { get; set; } = -1;
    public int LeftCorner { get; set; } = -1;
}
