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
    /// <summary>The index of the name or bar that was checked last.</summary>
    private int mLastCheckedIndex;

    private void UpdateVisibility()
    {
        mNamesAndBars.Clear();
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return;
        foreach (KxHudMesh mesh in mHudMeshes.Values)
        {
            bool isNameOrBar = mesh.name is ENTITY_NAME or HEALTH_BAR_NAME;
            if (isNameOrBar && mesh.IsVisible)
                mNamesAndBars.Add(mesh);
        }

        // Check only the next few names and bars in this frame.
        int count = Math.Min(RAYCASTS_PER_FRAME, mNamesAndBars.Count);
        for (int i = 0; i < count; i++)
        {
            mLastCheckedIndex = (mLastCheckedIndex + 1) % mNamesAndBars.Count;
            KxHudMesh mesh = mNamesAndBars[mLastCheckedIndex];
            mesh.IsOwnerOutOfSight = IsOwnerOutOfSight(mesh, camera);
        }

        // Only health bars fade here. PlaceName fades the names.
        float step = Time.RealDelta / FADE_TIME;
        foreach (KxHudMesh mesh in mNamesAndBars)
            if (mesh.name == HEALTH_BAR_NAME)
                mesh.Opacity = Math.Clamp(mesh.Opacity + (mesh.IsOwnerOutOfSight ? -step : step), 0, 1);
    }

    private bool IsOwnerOutOfSight(KxHudMesh mesh, Camera camera)
    {
        if (SceneHelper.IsHero(mesh.tagId))
            return false;
        if (mesh.Distance > MAX_NAME_DISTANCE)
            return true;
        Vector3 head = mesh.AnchorPos - new Vector3(0, HEAD_OFFSET, 0);
        return LineOfSight.IsBlocked(camera.Transform.Position, head);
    }

    /// <summary>True if a position is on the screen and no wall hides it.</summary>
    public bool IsInSight(Vector3 position)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
            return false;
        Vector3 viewport = camera.WorldToViewport(position);
        bool isOnScreen = viewport is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 };
        return isOnScreen && !LineOfSight.IsBlocked(camera.Transform.Position, position);
    }
}
