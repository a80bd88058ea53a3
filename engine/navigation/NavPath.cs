namespace Engine;

public enum NavPathStatus
{
    Complete,
    /// <summary>It ends at the reachable point that is nearest to the target.</summary>
    Partial,
    Invalid,
}

/// <summary>The shortest way over the navigation mesh. Use one again and again: it keeps its memory.</summary>
public sealed class NavPath
{
    public NavPathStatus Status { get; internal set; } = NavPathStatus.Invalid;

    /// <summary>The start, the points at which the way turns, and the end, all on the surface.</summary>
    public List<Vector3> Corners { get; } = [];

    /// <summary>The way from polygon to polygon: where it enters each one, and last its end.</summary>
    internal List<NavStation> Trail { get; } = [];

    /// <summary>As seen on the map, heights left out.</summary>
    internal float Length => Trail.Count > 0 ? Trail[0].Left : 0;

    /// <summary>
    /// Whether ground that came or went in a box can close the rest of the way, or open a shorter one: only if a way by
    /// that box could be as short as this one.
    /// </summary>
    /// <param name="place">How far it was walked.</param>
    /// <param name="next">The entry of the trail after that place.</param>
    internal bool DependsOn(in Bounds box, Vector2 place, int next)
    {
        Vector2 min = NavMap.Flat(box.Min), max = NavMap.Flat(box.Max), end = Trail[^1].Place;
        if (Vector2.Clamp(place, min, max) == place)
            return true;
        float length = Vector2.Distance(place, Trail[next].Place) + Trail[next].Left + NavMap.TOUCH;
        Vector2 left = new(min.X, max.Y), right = new(max.X, min.Y);
        return NavMap.WayOver(place, end, min, left) <= length || NavMap.WayOver(place, end, left, max) <= length
            || NavMap.WayOver(place, end, max, right) <= length || NavMap.WayOver(place, end, right, min) <= length;
    }

    internal void Clear()
    {
        Status = NavPathStatus.Invalid;
        Corners.Clear();
        Trail.Clear();
    }

    internal void Begin(NavWalker from)
    {
        Clear();
        Corners.Add(from.Position);
        Trail.Add(new(from.Polygon, from.Place, 0));
    }

    internal void Cross(NavLink link, Vector2 point, bool turns)
    {
        if (turns)
            Corners.Add(link.To.PointAt(point));
        Trail.Add(new(link.To, point, 0));
    }

    internal void Finish(NavWalker to)
    {
        Corners.Add(to.Position);
        Trail.Add(new(to.Polygon, to.Place, 0));
        for (int i = Trail.Count - 2; i >= 0; i--)
        {
            NavStation next = Trail[i + 1];
            Trail[i] = Trail[i] with { Left = next.Left + Vector2.Distance(Trail[i].Place, next.Place) };
        }
    }
}

/// <param name="Left">The length of the way from here to its end.</param>
internal readonly record struct NavStation(NavPolygon Polygon, Vector2 Place, float Left);
