using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// In a crowd not every name can be read. The hero's and those of the nearest stay, the others come back when there is room
/// for them. None looks out from behind a window.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>What scripts call those that make room. Numbers that fly by don't.</summary>
    private const string NAME = "name";
    /// <summary>Seconds in which one comes or goes.</summary>
    private const float FADING = 0.15f;
    /// <summary>In units of the design: how far two may reach into one another, and what is free beside one that comes.</summary>
    private const float OVERLAP = 4, GAP = 3;

    private static readonly Comparison<KxHudMesh> mNearestFirst = (a, b) =>
        a.Distance != b.Distance ? a.Distance.CompareTo(b.Distance) : a.instanceId.CompareTo(b.instanceId);

    private readonly List<KxHudMesh> mNames = [];
    private readonly List<Rect> mTaken = [];

    private void MakeRoom()
    {
        mNames.Clear();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name == NAME && mesh.IsSeen)
                mNames.Add(mesh);
        if (mNames.Count == 0)
            return;
        mNames.Sort(mNearestFirst);
        int hero = mNames.FindIndex(static mesh => SceneHelper.IsHero(mesh.tagId));
        if (hero > 0)
            (mNames[0], mNames[hero]) = (mNames[hero], mNames[0]);

        TakePanels();
        float step = Time.RealDelta / FADING;
        foreach (KxHudMesh name in mNames)
        {
            Rect place = name.Place;
            bool isFree = !name.IsHidden && IsFree(place, name.Opacity > 0 ? -OVERLAP : GAP);
            if (isFree)
                mTaken.Add(place);
            name.Opacity = Math.Clamp(name.Opacity + (isFree ? step : -step), 0, 1);
        }
    }

    /// <summary>From pixels of the screen to where texts hang.</summary>
    private void TakePanels()
    {
        mTaken.Clear();
        Canvas.FindPanels(mTaken);
        float scale = 2 * hudCameraSize / Screen.Height;
        Vector2 corner = mCameraPlace.AsVector2() - new Vector2(Screen.Width, Screen.Height) * scale / 2;
        // Into these nobody reaches.
        Vector2 edge = new(OVERLAP * unitPerPixel);
        for (int i = 0; i < mTaken.Count; i++)
        {
            Vector2 low = corner + new Vector2(mTaken[i].X, mTaken[i].Y) * scale - edge, size = mTaken[i].Size * scale + 2 * edge;
            mTaken[i] = new(low.X, low.Y, size.X, size.Y);
        }
    }

    private bool IsFree(in Rect place, float gap)
    {
        gap *= unitPerPixel;
        foreach (Rect taken in mTaken)
            if (place.XMin - gap < taken.XMax && taken.XMin < place.XMax + gap
                && place.YMin - gap < taken.YMax && taken.YMin < place.YMax + gap)
                return false;
        return true;
    }
}
