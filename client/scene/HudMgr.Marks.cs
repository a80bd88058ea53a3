using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Places the marks above entities (for example above a quest target) where the player can read them: completely on the
/// screen, and next to windows and names instead of behind or in front of them. All marks above one entity stay together.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>Scripts give this name to the meshes that are marks.</summary>
    private const string MARK_NAME = "mark";
    /// <summary>The free space around a mark, in units of the interface design.</summary>
    private const float MARGIN = 4;
    /// <summary>
    /// The free space between windows and the mark of an entity outside the screen, in units of the interface design.
    /// With less, the mark would look like a button or like a part of the window.
    /// </summary>
    private const float DISTANCE_FROM_WINDOWS = 24;
    private readonly List<KxHudMesh> mMarks = [];
    /// <summary>The areas of windows and signs, enlarged by <see cref="DISTANCE_FROM_WINDOWS"/> on each side.</summary>
    private readonly List<Rect> mEnlargedWindows = [];
    /// <summary>
    /// The areas that signs must not cover, in pixels. They are collected once in each frame in which a sign is placed.
    /// A sign is an interface element on a canvas with <see cref="Canvas.GivesWay"/>.
    /// </summary>
    private readonly List<Rect> mSignObstacles = [];
    private int mSignObstaclesFrame = -1;

    /// <summary>
    /// Finds a free position for a sign, an interface element on a canvas with <see cref="Canvas.GivesWay"/>. The result
    /// is as near as possible to the requested position, but covers no window, no player's name, not the hero, and
    /// no sign that was placed earlier in this frame.
    /// </summary>
    /// <param name="area">The requested area in pixels of the screen.</param>
    /// <returns>The lower left corner of the sign.</returns>
    public Vector2 FindFreePosition(in Rect area)
    {
        if (mSignObstaclesFrame != Time.Frame)
        {
            mSignObstaclesFrame = Time.Frame;
            mSignObstacles.Clear();
            // A sign, which points at a friend or at something outside the screen, must not cover windows, the hero, or the
            // names of players. All other names aren't in the way, because they are hidden while a sign covers them.
            Canvas.AddCoveredAreas(mSignObstacles, givesWay: false);
            if (mHeroArea.Height > 0)
                mSignObstacles.Add(ToPixels(mHeroArea));
            foreach (KxHudMesh name in mNames)
                if (IsReadableWithoutSigns(name) && GetPriority(name.tagId) != DEFAULT_PRIORITY)
                    mSignObstacles.Add(ToPixels(name.Area));
        }
        var screen = new Rect(0, 0, Screen.Width, Screen.Height);
        Vector2 corner = LabelPlacement.FindFreePosition(area, screen, MARGIN * pixelScale, [mSignObstacles]);
        mSignObstacles.Add(new(corner.X, corner.Y, area.Width, area.Height));
        return corner;
    }

    private void CollectMarks()
    {
        mMarks.Clear();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name == MARK_NAME && mesh.IsVisible)
                mMarks.Add(mesh);
    }

    /// <summary>Moves the marks to free positions. Must run after windows and names have been placed.</summary>
    private void PlaceMarks()
    {
        // Each round moves all marks of one entity and removes them from the list.
        while (mMarks.Count > 0)
        {
            long entityId = mMarks[^1].tagId;
            Rect area = mMarks[^1].Area;
            foreach (KxHudMesh mark in mMarks)
                if (mark.tagId == entityId)
                    area = GetUnion(area, mark.Area);
            Vector2 offset = GetOffsetToFreePosition(area);
            area = new(area.X + offset.X, area.Y + offset.Y, area.Width, area.Height);
            // The marks of the next entities must not cover the marks of this one.
            mMarkObstacles.Add(area);
            for (int i = mMarks.Count - 1; i >= 0; i--)
            {
                if (mMarks[i].tagId != entityId)
                    continue;
                mMarks[i].Move(offset);
                FadeIn(mMarks[i], area);
                mMarks.RemoveAt(i);
            }
        }
    }

    /// <summary>
    /// Shows a new mark as soon as no damage number flies over it. From then on it stays visible, because marks that
    /// come and go in a fight would be distracting.
    /// </summary>
    private void FadeIn(KxHudMesh mark, in Rect area)
    {
        bool canAppear = mark.Opacity > 0 || !IsCoveredByOtherText(area);
        if (canAppear)
            mark.Opacity = Math.Min(1, mark.Opacity + Time.RealDelta / FADE_TIME);
    }

    /// <summary>True if a damage number, or another text that isn't moved away from the marks, covers an area.</summary>
    private bool IsCoveredByOtherText(in Rect area)
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values)
        {
            // Names, health bars and marks are arranged so that they don't cover marks. The others, mostly damage numbers,
            // aren't.
            bool isArranged = mesh.name is ENTITY_NAME or HEALTH_BAR_NAME or MARK_NAME;
            if (!isArranged && mesh.IsVisible && !LabelPlacement.AreApart(mesh.Area, area, gap: 0))
                return true;
        }
        return false;
    }

    /// <summary>
    /// Returns the offset that moves an area to the nearest free position that is completely on the screen.
    /// </summary>
    private Vector2 GetOffsetToFreePosition(in Rect area)
    {
        Vector2 position = new(area.X, area.Y);
        if (!IsFullyOnScreen(area, lift: 0))
        {
            EnlargeWindows();
            Vector2 distantCorner = FindFreeCorner(area, mEnlargedWindows);
            // In a small window, there may be no position so far away from everything.
            Rect distantArea = new(distantCorner.X, distantCorner.Y, area.Width, area.Height);
            if (IsFree(mEnlargedWindows, distantArea, gap: 0) && IsFree(mMarkObstacles, distantArea, gap: 0))
                return distantCorner - position;
        }
        return FindFreeCorner(area, mWindowsAndSigns) - position;
    }

    private Vector2 FindFreeCorner(in Rect area, List<Rect> windows) =>
        LabelPlacement.FindFreePosition(area, GetScreenArea(), MARGIN * unitPerPixel, [windows, mMarkObstacles]);

    private void EnlargeWindows()
    {
        float distance = DISTANCE_FROM_WINDOWS * unitPerPixel;
        mEnlargedWindows.Clear();
        foreach (Rect window in mWindowsAndSigns)
            mEnlargedWindows.Add(new(
                window.X - distance, window.Y - distance, window.Width + 2 * distance, window.Height + 2 * distance));
    }

    private static Rect GetUnion(in Rect a, in Rect b)
    {
        float x = Math.Min(a.XMin, b.XMin), y = Math.Min(a.YMin, b.YMin);
        return new(x, y, Math.Max(a.XMax, b.XMax) - x, Math.Max(a.YMax, b.YMax) - y);
    }
}
