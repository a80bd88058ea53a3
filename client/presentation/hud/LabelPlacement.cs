using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>Finds free positions on the screen for texts and signs that must be readable.</summary>
internal static class LabelPlacement
{
    /// <summary>Finds the nearest position where an area is completely on the screen and overlaps no other area.</summary>
    /// <param name="gap">
    /// The distance to keep from the edges of the screen and, if the area must be moved, from the obstacle beside it.
    /// </param>
    /// <returns>
    /// The lower left corner. If there is no free position, the nearest one that is completely on the screen.
    /// </returns>
    public static Vector2 FindFreePosition(in Rect area, in Rect screen, float gap, ReadOnlySpan<List<Rect>> obstacles)
    {
        Vector2 size = new(area.Width, area.Height);
        Vector2 space = new(gap);

        // The range of positions where the area is completely on the screen.
        Vector2 min = new Vector2(screen.XMin, screen.YMin) + space;
        Vector2 max = new Vector2(screen.XMax, screen.YMax) - space - size;
        Vector2 start = Vector2.Max(min, Vector2.Min(new(area.X, area.Y), max));
        // An area that overlaps nothing stays there, even if an obstacle is nearer than the gap.
        if (IsFree(obstacles, start, size))
            return start;

        // Try the positions directly beside each obstacle.
        Vector2 best = start;
        float shortestDistance = float.PositiveInfinity;
        foreach (List<Rect> group in obstacles)
        {
            foreach (Rect obstacle in group)
            {
                Vector2 leftAndBelow = new Vector2(obstacle.XMin, obstacle.YMin) - size - space;
                Vector2 rightAndAbove = new Vector2(obstacle.XMax, obstacle.YMax) + space;
                ReadOnlySpan<Vector2> candidates =
                [
                    start with { X = leftAndBelow.X },
                    start with { X = rightAndAbove.X },
                    start with { Y = leftAndBelow.Y },
                    start with { Y = rightAndAbove.Y },
                ];
                foreach (Vector2 candidate in candidates)
                {
                    float distance = Vector2.Distance(candidate, start);
                    bool isOnScreen = Vector2.Clamp(candidate, min, max) == candidate;
                    if (distance < shortestDistance && isOnScreen && IsFree(obstacles, candidate, size))
                    {
                        best = candidate;
                        shortestDistance = distance;
                    }
                }
            }
        }
        return best;
    }

    public static bool IsFree(List<Rect> obstacles, in Rect area, float gap)
    {
        foreach (Rect obstacle in obstacles)
            if (!AreApart(obstacle, area, gap))
                return false;
        return true;
    }

    public static bool AreApart(in Rect a, in Rect b, float gap) =>
        a.XMin >= b.XMax + gap || b.XMin >= a.XMax + gap || a.YMin >= b.YMax + gap || b.YMin >= a.YMax + gap;

    private static bool IsFree(ReadOnlySpan<List<Rect>> obstacles, Vector2 corner, Vector2 size)
    {
        Rect area = new(corner.X, corner.Y, size.X, size.Y);
        foreach (List<Rect> group in obstacles)
            if (!IsFree(group, area, gap: 0))
                return false;
        return true;
    }
}
