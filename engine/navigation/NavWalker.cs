namespace Engine;

/// <summary>A position on the surface that can move from polygon to polygon.</summary>
internal struct NavWalker(NavPolygon polygon, Vector2 mapPosition)
{
    /// <summary>Distances below this, in metres, count as 0.</summary>
    private const float TOLERANCE = 1e-4f;
    private const int MAX_SLIDES = 8;
    /// <summary>
    /// The largest number of borders that a straight line may cross. Valid lines cross fewer; this only prevents an
    /// endless loop.
    /// </summary>
    private const int MAX_CROSSINGS = 10_000;

    public NavPolygon Polygon { get; private set; } = polygon;
    public Vector2 MapPosition { get; private set; } = mapPosition;
    public readonly Vector3 Position => Polygon.GetGroundPoint(MapPosition);

    /// <summary>
    /// Moves straight to a point. If there is a wall in between, the walker stops at the wall and the result is false.
    /// The wall's direction is then in "wall".
    /// </summary>
    public bool WalkStraight(Vector2 target, out Vector2 wall)
    {
        wall = default;
        NavPolygon? previous = null;
        for (int i = 0; i < MAX_CROSSINGS; i++)
        {
            if (!TryFindExit(target, previous, out int edge, out Vector2 exit, out NavLink? link))
            {
                MapPosition = target;
                return true;
            }
            MapPosition = exit;
            if (link is null)
            {
                wall = Vector2.Normalize(NavGeometry.GetEdgeEnd(Polygon.Outline, edge) - Polygon.Outline[edge]);
                return false;
            }
            previous = Polygon;
            Polygon = link.Neighbour;
        }
        // This only happens if rounding errors cause an endless loop.
        return false;
    }

    /// <summary>Moves towards a point. If there is a wall in between, the walker continues along the wall.</summary>
    public void Slide(Vector2 target)
    {
        for (int i = 0; i < MAX_SLIDES; i++)
        {
            bool hasArrived = WalkStraight(target, out Vector2 wall);
            if (hasArrived)
                return;
            float distanceAlongWall = Vector2.Dot(target - MapPosition, wall);
            if (Math.Abs(distanceAlongWall) < TOLERANCE)
                return;
            target = MapPosition + wall * distanceAlongWall;
        }
    }

    /// <summary>
    /// Finds the point at which the line to the target leaves the polygon. If this point is a corner, an edge that
    /// leads to another polygon is preferred to a wall. Returns false if the target lies inside the polygon.
    /// </summary>
    /// <param name="previous">The polygon from which the line comes. The line doesn't go back there.</param>
    /// <param name="link">The link to the next polygon; null if there is a wall at this point.</param>
    private readonly bool TryFindExit(
        Vector2 target, NavPolygon? previous, out int edge, out Vector2 exit, out NavLink? link)
    {
        edge = -1;
        exit = default;
        link = null;
        Vector2 toTarget = target - MapPosition;
        float length = toTarget.Length(), nearest = float.PositiveInfinity;
        for (int i = 0; i < Polygon.Outline.Length; i++)
        {
            // The line can only leave the polygon through edges that have the target on their outer side.
            float targetOutside = NavGeometry.GetDistanceOutside(Polygon.Outline, i, target);
            if (targetOutside <= TOLERANCE)
                continue;
            // The distance to the point at which the line crosses this edge. The nearest crossing is the exit.
            float startOutside = Math.Min(0, NavGeometry.GetDistanceOutside(Polygon.Outline, i, MapPosition));
            float distance = length * startOutside / (startOutside - targetOutside);
            // At a corner, the line leaves the polygon through two edges at the same point.
            bool isSamePoint = Math.Abs(distance - nearest) < TOLERANCE;
            bool mayReplaceWall = isSamePoint && link is null;
            if (distance > nearest && !mayReplaceWall)
                continue;
            Vector2 point = MapPosition + toTarget * (distance / length);
            NavLink? linkAtPoint = FindLink(i, point, previous);
            if (isSamePoint && linkAtPoint is null)
                continue;
            edge = i;
            exit = point;
            link = linkAtPoint;
            nearest = distance;
        }
        return edge >= 0;
    }

    private readonly NavLink? FindLink(int edge, Vector2 point, NavPolygon? previous)
    {
        NavLink? nearest = null;
        float smallestDistance = NavGeometry.SAME_POINT_DISTANCE;
        foreach (NavLink link in Polygon.Links)
        {
            if (link.Edge != edge || link.Neighbour == previous)
                continue;
            float distance = Vector2.Distance(NavGeometry.FindNearestOnLine(link.Right, link.Left, point), point);
            if (distance > smallestDistance)
                continue;
            smallestDistance = distance;
            nearest = link;
        }
        return nearest;
    }
}
