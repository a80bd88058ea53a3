using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// What hangs above somebody is seen when he is: on a trunk that hides him, or a hill away, it would tell of nobody.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>What scripts call the bar that goes with a name.</summary>
    private const string LIFE = "life";
    /// <summary>In each frame, however many hang there. They take turns.</summary>
    private const int RAYS = 4;
    /// <summary>Metres from the eye. Beyond them a name is larger than who has it.</summary>
    private const float FARTHEST = 40;
    /// <summary>So many metres below his name somebody has his head.</summary>
    private const float HEAD = 0.5f;

    private readonly List<KxHudMesh> mTags = [];
    private readonly List<RayHit> mWalls = [];
    private int mTurn;
    private int mWallLayers;

    private void Look()
    {
        mTags.Clear();
        Camera? eye = GlobalContext.mainCamera;
        if (eye == null)
            return;
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name is NAME or LIFE && mesh.IsSeen)
                mTags.Add(mesh);
        for (int i = Math.Min(RAYS, mTags.Count); i > 0; i--)
        {
            mTurn = (mTurn + 1) % mTags.Count;
            KxHudMesh tag = mTags[mTurn];
            tag.IsHidden = !SceneHelper.IsHero(tag.tagId)
                && (tag.Distance > FARTHEST || IsBehindWall(eye.Transform.Position, tag.AnchorPos - new Vector3(0, HEAD, 0)));
        }
        float step = Time.RealDelta / FADING;
        foreach (KxHudMesh tag in mTags)
            if (tag.name == LIFE)
                tag.Opacity = Math.Clamp(tag.Opacity + (tag.IsHidden ? -step : step), 0, 1);
    }

    /// <summary>Whether a place is in the picture, and nothing hides it.</summary>
    public bool IsInSight(Vector3 place)
    {
        Camera? eye = GlobalContext.mainCamera;
        if (eye == null)
            return false;
        Vector3 seen = eye.WorldToViewport(place);
        return seen is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 } && !IsBehindWall(eye.Transform.Position, place);
    }

    private bool IsBehindWall(Vector3 eye, Vector3 place)
    {
        float distance = Vector3.Distance(eye, place);
        if (distance == 0)
            return false;
        Physics.RaycastAll(new Ray(eye, (place - eye) / distance), mWalls, distance, mWallLayers);
        bool isBehind = false;
        foreach (RayHit wall in mWalls)
            isBehind |= !SceneMgr.IsGlassy(wall.Collider) && IsBetween(wall.Collider, eye, place);
        mWalls.Clear();
        return isBehind;
    }

    /// <summary>The collider of a tree is as wide as its lowest branches, and who stands below them is seen beside the trunk.</summary>
    private static bool IsBetween(Collider wall, Vector3 eye, Vector3 place)
    {
        MeshRenderer? shown = wall.SceneObject.GetComponent<MeshRenderer>();
        if (wall is MeshCollider || shown == null || shown.Mesh == null)
            return true;
        Matrix4x4 inverse = wall.Transform.WorldToLocal;
        return shown.Mesh.IsBetween(Vector3.Transform(eye, inverse), Vector3.Transform(place, inverse));
    }
}
