using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun;

/// <content>
/// Hides names that would overlap in a crowd. The hero's name has the highest priority, then the names of other
/// players, then all other names, the nearest first. Hidden names return when there is room. A name is also hidden if a
/// window covers it or if it isn't completely on the screen. If an entity has a health bar or a mark, its name is
/// moved up instead when another name is in the way. Otherwise the bar could seem to belong to another entity. Names
/// are never drawn over each other, not even while they fade or move.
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
    /// <summary>
    /// The free space that a hidden name needs to appear again, in units of the interface design. A visible name needs
    /// none. Otherwise names in a crowd would move or blink all the time.
    /// </summary>
    private const float GAP = 5;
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

    /// <summary>
    /// True if the entity's name is visible on the screen and not hidden by others. A sign in front of a player's name
    /// doesn't count, because it moves away. If it points at that player, it disappears.
    /// </summary>
    public bool IsNameReadable(long id)
    {
        foreach (KxHudMesh name in mNames)
            if (name.tagId == id && IsReadableWithoutSigns(name))
                return true;
        return false;
    }

    private static bool IsReadable(KxHudMesh mesh) => mesh.IsVisible && mesh.Opacity > MIN_READABLE_OPACITY;

    private static bool IsReadableWithoutSigns(KxHudMesh name) => IsReadable(name) || name.IsBehindSign;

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
        // Marks must not cover the hero. For names, IsNameCovered decides whether they may.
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
        bool canBeLifted = healthBar is not null || mark is not null;
        // A lifted name only comes down if there is a gap to the others, so that it doesn't move up and down all the time.
        float lift = 0;
        if (canBeLifted)
            lift = GetRequiredLift(fullArea, gap: name.Lift <= 0 ? 0 : GAP);
        Rect liftedLabelArea = MoveUp(labelArea, lift);

        // Check whether other names leave enough room. While something else hides the name, HasRoom keeps its last value,
        // so that the name returns to its former place.
        bool canBeSeen = IsFullyOnScreen(name.Area, lift) && !IsNameCovered(name, liftedLabelArea, priority);
        if (canBeSeen)
        {
            float gap = name.HasRoom ? 0 : GAP;
            name.HasRoom = lift <= MAX_LIFT * unitPerPixel && IsFree(mNameObstacles, MoveUp(fullArea, lift), gap);
        }

        bool needsPlace = canBeSeen && name.HasRoom;
        name.IsBehindSign = needsPlace && priority != DEFAULT_PRIORITY && !IsFree(mWindowsAndSigns, liftedLabelArea, gap: 0);
        UpdateLabel(name, healthBar, mark, needsPlace, lift, fullArea);
        // A name that fades out still needs its place.
        if (needsPlace || name.Opacity > 0)
        {
            mNameObstacles.Add(MoveUp(fullArea, name.Lift));
            mMarkObstacles.Add(MoveUp(labelArea, name.Lift));
        }
    }

    /// <summary>Fades a name in or out and moves it towards its place, together with the health bar and the mark.</summary>
    /// <param name="fullArea">The area of all three without a lift.</param>
    private void UpdateLabel(
        KxHudMesh name, KxHudMesh? healthBar, KxHudMesh? mark, bool needsPlace, float lift, in Rect fullArea)
    {
        // A name that fades out keeps its height.
        name.SetLift(needsPlace ? GetNextLift(name, fullArea, lift) : name.Lift);
        UpdateOpacity(name, isShown: needsPlace && !name.IsBehindSign, MoveUp(fullArea, name.Lift));

        // The health bar and the mark follow the name immediately.
        healthBar?.SetLift(name.Lift);
        healthBar?.Opacity = Math.Min(healthBar.Opacity, name.Opacity);
        if (needsPlace)
            mark?.Move(new(0, name.Lift));
    }

    /// <summary>Fades a name in or out. If something else needs the place of a hidden name, it disappears at once.</summary>
    private void UpdateOpacity(KxHudMesh name, bool isShown, in Rect area)
    {
        float step = Time.RealDelta / FADE_TIME;
        if (isShown)
            name.Opacity = Math.Min(name.Opacity + step, 1);
        else if (name.Opacity > 0)
            name.Opacity = IsFree(area) ? Math.Max(name.Opacity - step, 0) : 0;
    }

    /// <summary>
    /// Returns the next height of a name that moves up or down. If something is in the way, the name gets there at once.
    /// </summary>
    private float GetNextLift(KxHudMesh name, in Rect area, float lift)
    {
        float maxStep = Time.RealDelta * LIFT_SPEED * unitPerPixel;
        float nextLift = name.Lift + Math.Clamp(lift - name.Lift, -maxStep, maxStep);
        return nextLift == lift || IsFree(MoveUp(area, nextLift)) ? nextLift : lift;
    }

    /// <summary>True if an area overlaps neither windows and signs nor the names that were placed earlier.</summary>
    private bool IsFree(in Rect area) => IsFree(mNameObstacles, area, gap: 0) && IsFree(mWindowsAndSigns, area, gap: 0);

    private static Rect MoveUp(in Rect area, float lift) => new(area.X, area.Y + lift, area.Width, area.Height);

    /// <summary>True if the camera can't see the entity, or if a window, a sign or the hero is in front of its name.</summary>
    private bool IsNameCovered(KxHudMesh name, in Rect labelArea, int priority)
    {
        if (name.IsOwnerOutOfSight)
            return true;
        // Signs move away from the names of players. All other names are hidden by signs, too.
        List<Rect> coveredAreas = priority == DEFAULT_PRIORITY ? mWindowsAndSigns : mWindows;
        if (!IsFree(coveredAreas, labelArea, gap: 0))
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
    /// <param name="gap">The free space that the area needs at its current height, in units of the interface design.</param>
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
    private void UpdateCoveredAreas()
    {
        GetCoveredAreas(mWindows, bySigns: false);
        GetCoveredAreas(mWindowsAndSigns, bySigns: true);
        mWindowsAndSigns.AddRange(mWindows);
    }

    /// <summary>Replaces a list by the areas of all signs or of all windows, in the HUD space.</summary>
    private static void GetCoveredAreas(List<Rect> areas, bool bySigns)
    {
        areas.Clear();
        // Signs are on canvases that give way to other things on the screen. Windows don't.
        Canvas.AddCoveredAreas(areas, givesWay: bySigns);
        // Convert the areas from pixels to the HUD space.
        for (int i = 0; i < areas.Count; i++)
        {
            Vector2 low = ToHudSpace(new(areas[i].X, areas[i].Y));
            Vector2 high = ToHudSpace(new(areas[i].XMax, areas[i].YMax));
            areas[i] = new(low.X, low.Y, high.X - low.X, high.Y - low.Y);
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
