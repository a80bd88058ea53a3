using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun;

/// <content>
/// Hides names that would overlap in a crowd. The hero's name has the highest priority, then the names of other
/// players, then all other names, the nearest first. Hidden names return when there is room. A name is also hidden if a
/// window covers it or if it isn't completely on the screen. If an entity has a health bar or a mark, its name is
/// moved up instead when another name is in the way. Otherwise the bar could seem to belong to another entity.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>
    /// Scripts give this name to the meshes that show the names of entities. Other meshes, for example damage numbers,
    /// aren't arranged.
    /// </summary>
    private const string ENTITY_NAME = "name";
    /// <summary>Seconds in which a name fades in or out.</summary>
    private const float FADE_TIME = 0.15f;
    /// <summary>By how much two visible names may overlap, in units of the interface design.</summary>
    private const float MAX_OVERLAP = 4;
    /// <summary>The free space that a hidden name needs to appear again, in units of the interface design.</summary>
    private const float GAP = 3;
    /// <summary>
    /// How far a name can be moved up so that it still clearly belongs to its entity, in units of the interface design.
    /// </summary>
    private const float MAX_LIFT = 70;
    /// <summary>How far a name moves up or down in a second, in units of the interface design.</summary>
    private const float LIFT_SPEED = 160;

    private const int HERO_PRIORITY = 0, PLAYER_PRIORITY = 1, DEFAULT_PRIORITY = 2;

    /// <summary>The assumed width of the hero's body, relative to the height.</summary>
    private const float HERO_ASPECT = 0.3f;

    /// <summary>A name or mark with a lower opacity can't be clicked.</summary>
    private const float MIN_READABLE_OPACITY = 0.5f;

    private static readonly Comparison<KxHudMesh> mByDistance = (a, b) =>
        a.Distance != b.Distance ? a.Distance.CompareTo(b.Distance) : a.instanceId.CompareTo(b.instanceId);

    private readonly List<KxHudMesh> mNames = [];
    /// <summary>The areas that names must not cover: visible names with their health bars and marks.</summary>
    private readonly List<Rect> mNameObstacles = [];
    /// <summary>
    /// The areas that marks must not cover: visible names with their health bars, the hero, and marks that were placed
    /// earlier.
    /// </summary>
    private readonly List<Rect> mMarkObstacles = [];
    /// <summary>The areas of windows.</summary>
    private readonly List<Rect> mWindows = [];
    /// <summary>
    /// The areas of windows and signs. A sign is an element of a canvas with <see cref="Canvas.GivesWay"/>.
    /// </summary>
    private readonly List<Rect> mWindowsAndSigns = [];
    /// <summary>The area that the hero's body covers; empty if there is no hero.</summary>
    private Rect mHeroArea;

    /// <summary>Returns the ID of the entity whose name or mark is visible at a position of the screen, or 0.</summary>
    /// <param name="pixel">The position in pixels.</param>
    public long FindEntityByLabel(Vector2 pixel)
    {
        Vector2 position = ToHudSpace(pixel);
        foreach (KxHudMesh name in mNames)
            if (IsReadable(name) && name.Area.Contains(position))
                return name.tagId;
        foreach (KxHudMesh mark in mHudMeshes.Values)
            if (mark.name == MARK_NAME && IsReadable(mark) && mark.Area.Contains(position))
                return mark.tagId;
        return 0;
    }

    /// <summary>True if the entity's name is visible on the screen and not hidden by others.</summary>
    public bool IsNameReadable(long id)
    {
        foreach (KxHudMesh name in mNames)
            if (name.tagId == id && IsReadable(name))
                return true;
        return false;
    }

    private static bool IsReadable(KxHudMesh mesh) => mesh.IsVisible && mesh.Opacity > MIN_READABLE_OPACITY;

    private void PlaceNames()
    {
        mNames.Clear();
        mNameObstacles.Clear();
        mMarkObstacles.Clear();
        CollectMarks();
        mHeroArea = GetHeroArea();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name == ENTITY_NAME && mesh.IsVisible)
                mNames.Add(mesh);
        mNames.Sort(mByDistance);
        for (int priority = HERO_PRIORITY; priority <= DEFAULT_PRIORITY; priority++)
            foreach (KxHudMesh name in mNames)
                if (GetPriority(name.tagId) == priority)
                    PlaceName(name, priority);
        mMarkObstacles.Add(mHeroArea);
    }

    /// <summary>Returns the priority of an entity's name. Names with a lower number are placed first.</summary>
    private int GetPriority(long id)
    {
        if (SceneHelper.IsHero(id))
            return HERO_PRIORITY;
        return sceneMgr!.GetEntityData(id) is PlayerData ? PLAYER_PRIORITY : DEFAULT_PRIORITY;
    }

    private void PlaceName(KxHudMesh name, int priority)
    {
        KxHudMesh? healthBar = FindMesh(mNamesAndBars, name.tagId, HEALTH_BAR_NAME);
        KxHudMesh? mark = FindMesh(mMarks, name.tagId, MARK_NAME);
        Rect labelArea = healthBar is null ? name.Area : GetUnion(name.Area, healthBar.Area);
        Rect fullArea = mark is null ? labelArea : GetUnion(labelArea, mark.Area);

        // A name with a health bar or a mark moves up if other names are in the way. A name without them is hidden instead.
        bool isCovered = IsNameCovered(name, labelArea, priority);
        bool canBeLifted = healthBar is not null || mark is not null;
        float lift = 0;
        if (!isCovered && canBeLifted)
            lift = GetRequiredLift(fullArea, GetRequiredGap(isInPlace: name.Lift <= 0));
        fullArea.Y += lift;
        labelArea.Y += lift;

        // Check whether other names leave enough room. While something else hides the name, HasRoom keeps its last value,
        // so that the name returns to its former place.
        bool canBeSeen = !isCovered && IsFullyOnScreen(name.Area, lift);
        if (canBeSeen)
        {
            float gap = GetRequiredGap(isInPlace: name.HasRoom);
            name.HasRoom = lift <= MAX_LIFT * unitPerPixel && IsFree(mNameObstacles, fullArea, gap);
        }

        bool isShown = canBeSeen && name.HasRoom;
        if (isShown)
        {
            mNameObstacles.Add(fullArea);
            mMarkObstacles.Add(labelArea);
        }
        UpdateLabel(name, healthBar, mark, isShown, lift);
    }

    /// <summary>Fades a name in or out and moves it towards its place, together with the health bar and the mark.</summary>
    private void UpdateLabel(KxHudMesh name, KxHudMesh? healthBar, KxHudMesh? mark, bool isShown, float lift)
    {
        // A name that fades out keeps its height.
        float opacityStep = Time.RealDelta / FADE_TIME;
        name.Opacity = Math.Clamp(name.Opacity + (isShown ? opacityStep : -opacityStep), 0, 1);
        name.MoveTowardsLift(isShown ? lift : name.Lift, Time.RealDelta * LIFT_SPEED * unitPerPixel);

        // The health bar and the mark follow the name immediately.
        healthBar?.MoveTowardsLift(name.Lift, maxStep: float.PositiveInfinity);
        healthBar?.Opacity = Math.Min(healthBar.Opacity, name.Opacity);
        if (isShown)
            mark?.Move(new(0, name.Lift));
    }

    /// <summary>
    /// Returns the free space that a name needs at a position, in units of the interface design. A name that is already
    /// there may overlap others a little (a negative space), but it only returns there when there is a gap. Otherwise
    /// names in a crowd would move or blink all the time.
    /// </summary>
    private static float GetRequiredGap(bool isInPlace) => isInPlace ? -MAX_OVERLAP : GAP;

    /// <summary>True if the camera can't see the entity, or if a window, a sign or the hero is in front of its name.</summary>
    private bool IsNameCovered(KxHudMesh name, in Rect labelArea, int priority)
    {
        if (name.IsOwnerOutOfSight)
            return true;
        // Players' names are only hidden by windows, not by signs: a sign that points at a friend lies at the position of
        // the friend's name, and disappears when the name is visible.
        List<Rect> panels = priority == PLAYER_PRIORITY ? mWindows : mWindowsAndSigns;
        if (!IsFree(panels, labelArea, gap: 0))
            return true;

        // The hero's body hides the names of objects, but not those of characters.
        bool overlapsHero = !LabelPlacement.AreApart(mHeroArea, labelArea, gap: 0);
        return overlapsHero && !IsCharacter(name.tagId);
    }

    /// <summary>True if the whole name is on the screen after it has been moved up by <paramref name="lift"/>.</summary>
    private static bool IsFullyOnScreen(Rect name, float lift)
    {
        Rect screen = GetScreenArea();
        return name.XMin >= screen.XMin && name.XMax <= screen.XMax &&
            name.YMin + lift >= screen.YMin && name.YMax + lift <= screen.YMax;
    }

    private static KxHudMesh? FindMesh(List<KxHudMesh> all, long id, string name)
    {
        foreach (KxHudMesh mesh in all)
            if (mesh.tagId == id && mesh.name == name)
                return mesh;
        return null;
    }

    /// <summary>
    /// Returns how far an area must be moved up until it is free. If the result is larger than the permitted maximum,
    /// there is no free position.
    /// </summary>
    /// <param name="gap">
    /// The free space that the area needs at its current height, in units of the interface design. A negative number
    /// permits an overlap.
    /// </param>
    private float GetRequiredLift(Rect area, float gap)
    {
        float startY = area.Y;
        float maxY = startY + MAX_LIFT * unitPerPixel;
        int index = 0;
        while (index < mNameObstacles.Count && area.Y <= maxY)
        {
            Rect obstacle = mNameObstacles[index];
            if (LabelPlacement.AreApart(obstacle, area, gap * unitPerPixel))
            {
                index++;
                continue;
            }
            // Move the area above the obstacle, with the full gap. At the new height, it may overlap obstacles that were
            // already checked, so start again.
            gap = GAP;
            area.Y = obstacle.YMax + GAP * unitPerPixel;
            index = 0;
        }
        return area.Y - startY;
    }

    /// <summary>
    /// Returns the area between the hero's feet and name. Names of objects on the ground must not cover it.
    /// </summary>
    private Rect GetHeroArea()
    {
        if (sceneMgr!.GetHeroData() is not { } hero)
            return default;
        foreach (KxHudMesh name in mHudMeshes.Values)
        {
            if (name.tagId != hero.id || name.name != ENTITY_NAME || !name.IsInFront)
                continue;
            // The name hangs just above the head, so the body is between the feet and the name.
            Vector3 feet = CalcHudPosition(hero.coreData.position);
            Vector3 top = CalcHudPosition(name.AnchorPos);
            float height = top.Y - feet.Y;
            float width = height * HERO_ASPECT;
            return new(feet.X - width / 2, feet.Y, width, height);
        }
        return default;
    }

    private bool IsCharacter(long id) => sceneMgr!.GetEntityData(id) is FightData or { coreData.etype: EntityType.Npc };

    /// <summary>Updates the lists of areas that windows and signs cover.</summary>
    private void CollectPanels()
    {
        CollectPanels(mWindows, areSigns: false);
        CollectPanels(mWindowsAndSigns, areSigns: true);
        mWindowsAndSigns.AddRange(mWindows);
    }

    /// <summary>Replaces a list by the areas of all signs or of all windows, in the HUD space.</summary>
    private static void CollectPanels(List<Rect> panels, bool areSigns)
    {
        panels.Clear();
        // Signs are on canvases that give way to other things on the screen. Windows don't.
        Canvas.AddCoveredAreas(panels, givesWay: areSigns);
        // Convert the areas from pixels to the HUD space.
        for (int i = 0; i < panels.Count; i++)
        {
            Vector2 low = ToHudSpace(new(panels[i].X, panels[i].Y));
            Vector2 high = ToHudSpace(new(panels[i].XMax, panels[i].YMax));
            panels[i] = new(low.X, low.Y, high.X - low.X, high.Y - low.Y);
        }
    }

    /// <summary>Returns the area of the HUD space that the screen shows.</summary>
    private static Rect GetScreenArea()
    {
        Vector2 low = ToHudSpace(default), size = ToHudSpace(new(Screen.Width, Screen.Height)) - low;
        return new(low.X, low.Y, size.X, size.Y);
    }

    /// <summary>Converts a pixel of the screen to a position in the HUD space.</summary>
    private static Vector2 ToHudSpace(Vector2 pixel) => mCameraPosition.AsVector2() +
        (pixel - new Vector2(Screen.Width, Screen.Height) / 2) * (2 * hudCameraSize / Screen.Height);

    private static Rect ToPixels(in Rect area)
    {
        float scale = Screen.Height / (2 * hudCameraSize);
        Vector2 low = (new Vector2(area.X, area.Y) - mCameraPosition.AsVector2()) * scale + new Vector2(Screen.Width, Screen.Height) / 2;
        return new(low.X, low.Y, area.Width * scale, area.Height * scale);
    }

    private bool IsFree(List<Rect> all, in Rect area, float gap) => LabelPlacement.IsFree(all, area, gap * unitPerPixel);
}
