namespace Engine;

public enum NavPathStatus
{
    Complete,
    /// <summary>The path ends at the reachable point that is nearest to the target.</summary>
    Partial,
    Invalid,
}

/// <summary>
/// The shortest path over the navigation mesh. Use the same object for many searches, so that each search doesn't
/// allocate new memory.
/// </summary>
public sealed class NavPath
{
    public NavPathStatus Status { get; internal set; } = NavPathStatus.Invalid;

    /// <summary>The start, the points at which the path turns, and the end. All lie on the surface.</summary>
    public List<Vector3> Corners { get; } = [];

    /// <summary>The start, all points at which the path enters another polygon, and the end.</summary>
    internal List<NavWaypoint> Waypoints { get; } = [];

    /// <summary>The length in metres, without differences in height.</summary>
    internal float Length => Waypoints.Count > 0 ? Waypoints[0].RemainingLength : 0;

    /// <summary>
    /// True if a change of the ground in a box may block the rest of the path or open a shorter one. That is only
    /// possible if a path through the box could be as short as this one.
    /// </summary>
    /// <param name="position">The position that the agent has reached on the path.</param>
    /// <param name="nextWaypoint">The index of the next waypoint after that position.</param>
    internal bool IsAffectedBy(in Bounds box, Vector2 position, int nextWaypoint)
    {
        Vector2 min = NavGeometry.ToMap(box.Min), max = NavGeometry.ToMap(box.Max);
        bool isInBox = Vector2.Clamp(position, min, max) == position;
        if (isInBox)
            return true;

        // The change matters only if a path through the box could be as short as the rest of this path.
        NavWaypoint next = Waypoints[nextWaypoint];
        float length = Vector2.Distance(position, next.MapPosition) + next.RemainingLength + NavGeometry.SAME_POINT_DISTANCE;
        // A path through the box crosses at least one of its four sides.
        Vector2 end = Waypoints[^1].MapPosition, topLeft = new(min.X, max.Y), bottomRight = new(max.X, min.Y);
        return NavGeometry.GetShortestLengthViaLine(position, end, min, topLeft) <= length
            || NavGeometry.GetShortestLengthViaLine(position, end, topLeft, max) <= length
            || NavGeometry.GetShortestLengthViaLine(position, end, max, bottomRight) <= length
            || NavGeometry.GetShortestLengthViaLine(position, end, bottomRight, min) <= length;
    }

    internal void Clear()
    {
        Status = NavPathStatus.Invalid;
        Corners.Clear();
        Waypoints.Clear();
    }

    // A search writes its path with the following three methods. Only the last one calculates the remaining lengths.

    internal void Start(NavWalker from)
    {
        Clear();
        Corners.Add(from.Position);
        Waypoints.Add(new(from.Polygon, from.MapPosition, RemainingLength: 0));
    }

    internal void AddCrossing(NavLink link, Vector2 point, bool isTurn)
    {
        if (isTurn)
            Corners.Add(link.Neighbour.GetGroundPoint(point));
        Waypoints.Add(new(link.Neighbour, point, RemainingLength: 0));
    }

    internal void Finish(NavWalker to)
    {
        Corners.Add(to.Position);
        Waypoints.Add(new(to.Polygon, to.MapPosition, RemainingLength: 0));
        for (int i = Waypoints.Count - 2; i >= 0; i--)
        {
            NavWaypoint next = Waypoints[i + 1];
            float distance = Vector2.Distance(Waypoints[i].MapPosition, next.MapPosition);
            Waypoints[i] = Waypoints[i] with { RemainingLength = next.RemainingLength + distance };
        }
    }
}

/// <param name="RemainingLength">The length of the path from here to its end.</param>
internal readonly record struct NavWaypoint(NavPolygon Polygon, Vector2 MapPosition, float RemainingLength);
