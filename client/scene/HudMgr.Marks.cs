using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// What the player looks for can be read wherever its owner stands in the picture: whole at the edge of the screen, and beside
/// windows and names rather than behind or before them. All marks above one owner keep together.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>What scripts call those.</summary>
    private const string MARK = "mark";
    /// <summary>In units of the design: what is free around one.</summary>
    private const float MARGIN = 4;
    private readonly List<KxHudMesh> mMarks = [];

    /// <summary>After panels and names have their places.</summary>
    private void KeepMarksClear()
    {
        mMarks.Clear();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name == MARK && mesh.IsSeen)
                mMarks.Add(mesh);
        while (mMarks.Count > 0)
        {
            long owner = mMarks[^1].tagId;
            Rect place = mMarks[^1].Place;
            foreach (KxHudMesh mark in mMarks)
                if (mark.tagId == owner)
                    place = Unite(place, mark.Place);
            Vector2 way = FindWayOut(place);
            for (int i = mMarks.Count - 1; i >= 0; i--)
            {
                if (mMarks[i].tagId != owner)
                    continue;
                mMarks[i].Shift(way);
                mMarks.RemoveAt(i);
            }
        }
    }

    /// <summary>How far something has to move to be seen as a whole: to the nearest place beside what is in its way.</summary>
    private Vector2 FindWayOut(in Rect place)
    {
        Vector2 gap = new(MARGIN * unitPerPixel), size = new(place.Width, place.Height), start = new(place.X, place.Y);
        Vector2 low = ToSpace(default) + gap, high = ToSpace(new(Screen.Width, Screen.Height)) - gap - size;
        Vector2 best = Vector2.Max(low, Vector2.Min(start, high));
        if (IsFree(best, size))
            return best - start;
        Vector2 here = best;
        float least = float.PositiveInfinity;
        foreach (List<Rect> things in (ReadOnlySpan<List<Rect>>)[mPanels, mTaken])
            foreach (Rect thing in things)
            {
                Vector2 before = new Vector2(thing.XMin, thing.YMin) - size - gap, behind = new Vector2(thing.XMax, thing.YMax) + gap;
                ReadOnlySpan<Vector2> ways =
                    [here with { X = before.X }, here with { X = behind.X }, here with { Y = before.Y }, here with { Y = behind.Y }];
                foreach (Vector2 way in ways)
                    if (Vector2.Distance(way, here) < least && Vector2.Clamp(way, low, high) == way && IsFree(way, size))
                        (best, least) = (way, Vector2.Distance(way, here));
            }
        return best - start;
    }

    private bool IsFree(Vector2 corner, Vector2 size)
    {
        Rect place = new(corner.X, corner.Y, size.X, size.Y);
        return IsFree(mPanels, place, 0) && IsFree(mTaken, place, 0);
    }

    private static Rect Unite(in Rect a, in Rect b)
    {
        float x = Math.Min(a.XMin, b.XMin), y = Math.Min(a.YMin, b.YMin);
        return new(x, y, Math.Max(a.XMax, b.XMax) - x, Math.Max(a.YMax, b.YMax) - y);
    }
}
