using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun;

/// <content>
/// In a crowd not every name can be read. The hero's stays, then those of other players, then those of the nearest; the others
/// come back when there is room for them. None looks out from behind a window, or is cut off by the picture's edge. Who has lost
/// life keeps his name, with the bar below it, and so does whom the player means, with the word above it: they hang above what
/// would lie on them, or one would take the bar for somebody else's.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>What scripts call those that make room. Numbers that fly by don't.</summary>
    private const string NAME = "name";
    /// <summary>Seconds in which one comes or goes.</summary>
    private const float FADING = 0.15f;
    /// <summary>
    /// In units of the design: how far two may reach into one another, and what is free beside one that had no room before.
    /// </summary>
    private const float OVERLAP = 4, GAP = 3;
    /// <summary>In the same units: how far above its place a name still tells whose it is, and moves in a second.</summary>
    private const float HIGHEST = 70, RISING = 160;

    private const int OWN = 0, PLAYERS = 1, OTHERS = 2;

    /// <summary>His width as a part of his height.</summary>
    private const float SLIM = 0.3f;

    /// <summary>The opacity from which on the player can mean a name.</summary>
    private const float READABLE = 0.5f;

    private static readonly Comparison<KxHudMesh> mNearestFirst = (a, b) =>
        a.Distance != b.Distance ? a.Distance.CompareTo(b.Distance) : a.instanceId.CompareTo(b.instanceId);

    private readonly List<KxHudMesh> mNames = [];
    /// <summary>What those cover that are read, with what belongs to them; and the same without marks.</summary>
    private readonly List<Rect> mTaken = [], mBare = [];
    /// <summary>What windows cover, with and without signs that give way.</summary>
    private readonly List<Rect> mPanels = [], mWindows = [];
    /// <summary>What the hero covers; empty without him.</summary>
    private Rect mBody;

    /// <summary>Whose name or mark is seen at a place of the screen, in pixels; 0 for nobody's.</summary>
    public long FindNamed(Vector2 place)
    {
        Vector2 there = ToSpace(place);
        foreach (KxHudMesh name in mNames)
            if (IsRead(name) && name.Place.Contains(there))
                return name.tagId;
        foreach (KxHudMesh mark in mHudMeshes.Values)
            if (mark.name == MARK && mark.IsSeen && mark.Place.Contains(there))
                return mark.tagId;
        return 0;
    }

    /// <summary>Whether somebody's name is in the picture, and nothing has taken its room.</summary>
    public bool IsNameRead(long id)
    {
        foreach (KxHudMesh name in mNames)
            if (name.tagId == id && IsRead(name))
                return true;
        return false;
    }

    private static bool IsRead(KxHudMesh name) => name.IsSeen && name.Opacity > READABLE;

    private void MakeRoom()
    {
        mNames.Clear();
        mTaken.Clear();
        mBare.Clear();
        FindMarks();
        mBody = FindHero();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name == NAME && mesh.IsSeen)
                mNames.Add(mesh);
        mNames.Sort(mNearestFirst);
        for (int rank = OWN; rank <= OTHERS; rank++)
            foreach (KxHudMesh name in mNames)
                if (FindRank(name.tagId) == rank)
                    MakeRoom(name, rank);
        mBare.Add(mBody);
    }

    /// <summary>Who comes earlier has room before all who come later.</summary>
    private int FindRank(long id) => SceneHelper.IsHero(id) ? OWN : sceneMgr!.GetEntityData(id) is PlayerData ? PLAYERS : OTHERS;

    private void MakeRoom(KxHudMesh name, int rank)
    {
        KxHudMesh? life = Find(mTags, name.tagId, LIFE), mark = Find(mMarks, name.tagId, MARK);
        Rect bare = life is null ? name.Place : Unite(name.Place, life.Place), place = mark is null ? bare : Unite(bare, mark.Place);
        // Who was behind a window or a wall for a while has his room among the others as before. The sign that points at a friend
        // lies where his name belongs, and goes when that is back.
        bool isSeen = !name.IsHidden && IsFree(rank == PLAYERS ? mWindows : mPanels, bare, 0) &&
            (FreeRoom.AreApart(mBody, bare, 0) || IsSomebody(name.tagId));
        float lift = isSeen && (life ?? mark) is not null ? FindLift(place, name.Lift > 0 ? GAP : -OVERLAP) : 0;
        place.Y += lift;
        bare.Y += lift;
        isSeen &= IsWhole(name.Place, lift);
        if (isSeen)
            isSeen = name.HasRoom = lift <= HIGHEST * unitPerPixel && IsFree(mTaken, place, name.HasRoom ? -OVERLAP : GAP);
        if (isSeen)
        {
            mTaken.Add(place);
            mBare.Add(bare);
        }
        float step = Time.RealDelta / FADING;
        name.Opacity = Math.Clamp(name.Opacity + (isSeen ? step : -step), 0, 1);
        name.Raise(isSeen ? lift : name.Lift, Time.RealDelta * RISING * unitPerPixel);
        life?.Raise(name.Lift, float.PositiveInfinity);
        life?.Opacity = Math.Min(life.Opacity, name.Opacity);
        if (isSeen)
            mark?.Shift(new(0, name.Lift));
    }

    /// <summary>Whether all of its letters are in the picture, so much above their place.</summary>
    private static bool IsWhole(Rect name, float lift)
    {
        Rect picture = FindPicture();
        return name.XMin >= picture.XMin && name.XMax <= picture.XMax &&
            name.YMin + lift >= picture.YMin && name.YMax + lift <= picture.YMax;
    }

    private static KxHudMesh? Find(List<KxHudMesh> all, long id, string name)
    {
        foreach (KxHudMesh mesh in all)
            if (mesh.tagId == id && mesh.name == name)
                return mesh;
        return null;
    }

    /// <summary>How much higher something has room; where it has none, more than it may rise.</summary>
    private float FindLift(Rect place, float gap)
    {
        float lowest = place.Y, highest = lowest + HIGHEST * unitPerPixel;
        for (int i = 0; i < mTaken.Count && place.Y <= highest; i++)
        {
            if (FreeRoom.AreApart(mTaken[i], place, gap * unitPerPixel))
                continue;
            gap = GAP;
            place.Y = mTaken[i].YMax + GAP * unitPerPixel;
            // There others may be in the way, which weren't before.
            i = -1;
        }
        return place.Y - lowest;
    }

    /// <summary>What he covers, up to his name. Nobody wants to read there what lies at his feet.</summary>
    private Rect FindHero()
    {
        if (sceneMgr!.GetHeroData() is not { } hero)
            return default;
        foreach (KxHudMesh name in mHudMeshes.Values)
        {
            if (name.tagId != hero.id || name.name != NAME || !name.IsAhead)
                continue;
            Vector3 feet = CalcHudPosition(hero.coreData.position), top = CalcHudPosition(name.AnchorPos);
            float height = top.Y - feet.Y, width = height * SLIM;
            return new(feet.X - width / 2, feet.Y, width, height);
        }
        return default;
    }

    private bool IsSomebody(long id) => sceneMgr!.GetEntityData(id) is FightData or { coreData.etype: EntityType.Npc };

    private void FindPanels()
    {
        FindPanels(mWindows, givesWay: false);
        FindPanels(mPanels, givesWay: true);
        mPanels.AddRange(mWindows);
    }

    private static void FindPanels(List<Rect> panels, bool givesWay)
    {
        panels.Clear();
        Canvas.FindPanels(panels, givesWay);
        for (int i = 0; i < panels.Count; i++)
        {
            Vector2 low = ToSpace(new(panels[i].X, panels[i].Y)), high = ToSpace(new(panels[i].XMax, panels[i].YMax));
            panels[i] = new(low.X, low.Y, high.X - low.X, high.Y - low.Y);
        }
    }

    /// <summary>What the screen shows of where texts hang.</summary>
    private static Rect FindPicture()
    {
        Vector2 low = ToSpace(default), size = ToSpace(new(Screen.Width, Screen.Height)) - low;
        return new(low.X, low.Y, size.X, size.Y);
    }

    /// <summary>From a pixel of the screen to where texts hang.</summary>
    private static Vector2 ToSpace(Vector2 pixel) => mCameraPlace.AsVector2() +
        (pixel - new Vector2(Screen.Width, Screen.Height) / 2) * (2 * hudCameraSize / Screen.Height);

    private static Rect ToPixels(in Rect place)
    {
        float scale = Screen.Height / (2 * hudCameraSize);
        Vector2 low = (new Vector2(place.X, place.Y) - mCameraPlace.AsVector2()) * scale + new Vector2(Screen.Width, Screen.Height) / 2;
        return new(low.X, low.Y, place.Width * scale, place.Height * scale);
    }

    private bool IsFree(List<Rect> all, in Rect place, float gap) => FreeRoom.IsFree(all, place, gap * unitPerPixel);
}
