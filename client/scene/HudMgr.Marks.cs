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
    /// <summary>What is in the way of signs, in pixels, and the frame for which that counts.</summary>
    private readonly List<Rect> mParts = [];
    private int mPartsFrame = -1;

    /// <summary>
    /// The lower left corner of a sign that a window shows on a canvas that gives way: as near to where it would like to lie as
    /// there is room beside all else, players' names, the hero, and those that asked before in this frame.
    /// </summary>
    /// <param name="place">In pixels of the screen.</param>
    public Vector2 FindRoom(in Rect place)
    {
        if (mPartsFrame != Time.Frame)
        {
            mPartsFrame = Time.Frame;
            mParts.Clear();
            Canvas.FindPanels(mParts, givesWay: false);
            if (mBody.Height > 0)
                mParts.Add(ToPixels(mBody));
            foreach (KxHudMesh name in mNames)
                if (IsRead(name) && FindRank(name.tagId) == PLAYERS)
                    mParts.Add(ToPixels(name.Place));
        }
        Vector2 corner = FreeRoom.Find(place, new(0, 0, Screen.Width, Screen.Height), MARGIN * pixelScale, [mParts]);
        mParts.Add(new(corner.X, corner.Y, place.Width, place.Height));
        return corner;
    }

    private void FindMarks()
    {
        mMarks.Clear();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name == MARK && mesh.IsSeen)
                mMarks.Add(mesh);
    }

    /// <summary>After panels and names have their places.</summary>
    private void KeepMarksClear()
    {
        while (mMarks.Count > 0)
        {
            long owner = mMarks[^1].tagId;
            Rect place = mMarks[^1].Place;
            foreach (KxHudMesh mark in mMarks)
                if (mark.tagId == owner)
                    place = Unite(place, mark.Place);
            Vector2 way = FindWayOut(place);
            // The next one lies beside it.
            mBare.Add(new(place.X + way.X, place.Y + way.Y, place.Width, place.Height));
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
    private Vector2 FindWayOut(in Rect place) =>
        FreeRoom.Find(place, FindPicture(), MARGIN * unitPerPixel, [mPanels, mBare]) - new Vector2(place.X, place.Y);

    private static Rect Unite(in Rect a, in Rect b)
    {
        float x = Math.Min(a.XMin, b.XMin), y = Math.Min(a.YMin, b.YMin);
        return new(x, y, Math.Max(a.XMax, b.XMax) - x, Math.Max(a.YMax, b.YMax) - y);
    }
}
