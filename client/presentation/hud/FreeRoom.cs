using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>Finds room in the picture for what has to be read there, beside all that lies there already.</summary>
internal static class FreeRoom
{
    /// <summary>The lower left corner of the nearest place where something is seen as a whole; where there is none, its own.</summary>
    /// <param name="gap">What is free around it, and can't be taken from those beside it.</param>
    public static Vector2 Find(in Rect place, in Rect picture, float gap, ReadOnlySpan<List<Rect>> taken)
    {
        Vector2 size = new(place.Width, place.Height), space = new(gap);
        Vector2 low = new Vector2(picture.XMin, picture.YMin) + space, high = new Vector2(picture.XMax, picture.YMax) - space - size;
        Vector2 here = Vector2.Max(low, Vector2.Min(new(place.X, place.Y), high)), best = here;
        if (IsFree(taken, here, size))
            return here;
        float least = float.PositiveInfinity;
        foreach (List<Rect> things in taken)
            foreach (Rect thing in things)
            {
                Vector2 before = new Vector2(thing.XMin, thing.YMin) - size - space, behind = new Vector2(thing.XMax, thing.YMax) + space;
                ReadOnlySpan<Vector2> ways =
                    [here with { X = before.X }, here with { X = behind.X }, here with { Y = before.Y }, here with { Y = behind.Y }];
                foreach (Vector2 way in ways)
                    if (Vector2.Distance(way, here) < least && Vector2.Clamp(way, low, high) == way && IsFree(taken, way, size))
                        (best, least) = (way, Vector2.Distance(way, here));
            }
        return best;
    }

    public static bool IsFree(List<Rect> taken, in Rect place, float gap)
    {
        foreach (Rect thing in taken)
            if (!AreApart(thing, place, gap))
                return false;
        return true;
    }

    public static bool AreApart(in Rect a, in Rect b, float gap) =>
        a.XMin >= b.XMax + gap || b.XMin >= a.XMax + gap || a.YMin >= b.YMax + gap || b.YMin >= a.YMax + gap;

    private static bool IsFree(ReadOnlySpan<List<Rect>> taken, Vector2 corner, Vector2 size)
    {
        Rect place = new(corner.X, corner.Y, size.X, size.Y);
        foreach (List<Rect> things in taken)
            if (!IsFree(things, place, 0))
                return false;
        return true;
    }
}
