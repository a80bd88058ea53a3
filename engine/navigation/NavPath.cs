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
