using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Hides the names and health bars of entities that the camera can't see, for example behind a tree or a hill.
/// </content>
public sealed partial class HudMgr
{
    /// <summary>Scripts give this name to the meshes that are health bars.</summary>
    private const string HEALTH_BAR_NAME = "life";
    /// <summary>
    /// The number of raycasts in each frame. If there are more names and bars, each of them is checked only every few
    /// frames.
    /// </summary>
    private const int RAYCASTS_PER_FRAME = 4;
    /// <summary>
    /// Metres from the camera beyond which names are hidden, because there they would look larger than their entities.
    /// </summary>
    private const float MAX_NAME_DISTANCE = 40;
    /// <summary>Metres from an entity's name down to its head.</summary>
    private const float HEAD_OFFSET = 0.5f;

    private readonly List<KxHudMesh> mNamesAndBars = [];
    private readonly List<RayHit> mHits = [];
    private int mNextIndex;
    private int mWallLayers;

    private void UpdateVisibility()
    {
        mNamesAndBars.Clear();
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return;
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.name is ENTITY_NAME or HEALTH_BAR_NAME && mesh.IsVisible)
                mNamesAndBars.Add(mesh);
        for (int i = Math.Min(RAYCASTS_PER_FRAME, mNamesAndBars.Count); i > 0; i--)
        {
            mNextIndex = (mNextIndex + 1) % mNamesAndBars.Count;
            KxHudMesh tag = mNamesAndBars[mNextIndex];
            Vector3 head = tag.AnchorPos - new Vector3(0, HEAD_OFFSET, 0);
            tag.IsOwnerHidden = !SceneHelper.IsHero(tag.tagId)
                && (tag.Distance > MAX_NAME_DISTANCE || IsBehindWall(camera.Transform.Position, head));
        }
        float step = Time.RealDelta / FADE_TIME;
        foreach (KxHudMesh tag in mNamesAndBars)
            if (tag.name == HEALTH_BAR_NAME)
                tag.Opacity = Math.Clamp(tag.Opacity + (tag.IsOwnerHidden ? -step : step), 0, 1);
    }

    /// <summary>True if a position is on the screen and no wall hides it.</summary>
    public bool IsInSight(Vector3 position)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return false;
        Vector3 viewport = camera.WorldToViewport(position);
        return viewport is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 } && !IsBehindWall(camera.Transform.Position, position);
    }

    private bool IsBehindWall(Vector3 eye, Vector3 position)
    {
        float distance = Vector3.Distance(eye, position);
        if (distance == 0)
            return false;
        Physics.RaycastAll(new Ray(eye, (position - eye) / distance), mHits, distance, mWallLayers);
        bool isBehind = false;
        foreach (RayHit wall in mHits)
            isBehind |= !SceneMgr.IsTransparent(wall.Collider) && IsMeshBetween(wall.Collider, eye, position);
        mHits.Clear();
        return isBehind;
    }

    /// <summary>
    /// True if the mesh of a collider's object really hides the position. The collider itself may be a simple box. The
    /// box of a tree, for example, is as wide as the branches, but an entity below them is visible next to the trunk.
    /// </summary>
    private static bool IsMeshBetween(Collider wall, Vector3 eye, Vector3 position)
    {
        MeshRenderer? renderer = wall.SceneObject.GetComponent<MeshRenderer>();
        if (wall is MeshCollider || renderer == null || renderer.Mesh == null)
            return true;
        Matrix4x4 inverse = wall.Transform.WorldToLocal;
        return renderer.Mesh.BlocksLine(Vector3.Transform(eye, inverse), Vector3.Transform(position, inverse));
    }
}
