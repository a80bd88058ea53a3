using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Manages the texts and images that hang above entities (HUD meshes), and reuses them. They are placed in a flat space
/// of their own, far from the world. A separate camera draws this space over the world.
/// </summary>
public sealed partial class HudMgr(SceneManager scene) : BaseMgr(scene, nameof(HudMgr)), IHudMeshes, IHudSpace
{
    private const float hudCameraSize = 10;
    private const float DESIGN_ASPECT = 1.775f;
    /// <summary>The far plane of the HUD camera, beyond the distance of all texts.</summary>
    private const float FAR_PLANE = 10000;

    /// <summary>The HUD camera's position, outside the world.</summary>
    private static readonly Vector3 mCameraPosition = new(-100, 0, 0);

    // Images are drawn over texts, so their materials have higher queue numbers.
    private readonly HudMaterials mFontMats = new("Shader/Kestrun/Hud/KxTextMesh.shader", 3000);
    private readonly HudMaterials mOutlineFontMats = new("Shader/Kestrun/Hud/KxTextMeshOutline.shader", 3000);
    private readonly HudMaterials mAtlasMats = new("Shader/Kestrun/Hud/KxSpriteMesh.shader", 3100);
    private readonly HudMaterials mOutlineAtlasMats = new("Shader/Kestrun/Hud/KxSpriteMeshOutline.shader", 3100);

    private readonly Dictionary<long, SceneObject> mHudTagContainers = [];
    private Camera? mHudCamera;
    private SceneObject? mPoolContainer;

    public float unitPerPixel { get; private set; }
    public float pixelScale { get; private set; } = 1;

    public override void OnInit()
    {
        Font.Rebuilt += OnFontRebuilt;
        Screen.Resized += OnScreenResized;
    }

    public override void OnUninit()
    {
        Font.Rebuilt -= OnFontRebuilt;
        Screen.Resized -= OnScreenResized;
        Clear();
    }

    public override void OnBefore() => Clear();
    public override void OnAfter() => CreateHudCamera();

    /// <summary>
    /// Returns the parent object of all HUD meshes with the same tag, or null before the HUD camera exists.
    /// </summary>
    public SceneObject? GetTagContainer(long tagId)
    {
        if (mHudCamera == null)
            return null;
        if (!mHudTagContainers.TryGetValue(tagId, out SceneObject? container))
        {
            container = CreateContainer(tagId.ToString(CultureInfo.InvariantCulture));
            mHudTagContainers[tagId] = container;
        }
        return container;
    }

    public SceneObject? GetPoolContainer()
    {
        if (mPoolContainer == null && mHudCamera != null)
            mPoolContainer = CreateContainer("HudPool");
        return mPoolContainer;
    }

    public Material? GetOrCreateFontMaterial(Font? font, KxHudMesh.HudEffectType effect)
    {
        if (font == null)
        {
            LogHelper.Error("font is null.");
            return null;
        }
        HudMaterials materials = effect == KxHudMesh.HudEffectType.Outline ? mOutlineFontMats : mFontMats;
        return materials.GetOrCreate(font.Texture);
    }

    public Material? GetOrCreatSpriteMaterial(Sprite? sprite, KxHudMesh.HudEffectType effect)
    {
        if (sprite == null)
        {
            LogHelper.Error("sprite is null.");
            return null;
        }
        HudMaterials materials = effect == KxHudMesh.HudEffectType.Outline ? mOutlineAtlasMats : mAtlasMats;
        return materials.GetOrCreate(sprite.Texture);
    }

    /// <summary>
    /// Converts a position in the world to the HUD space. It uses viewport coordinates, because the world may be drawn
    /// with fewer pixels than the screen has.
    /// </summary>
    public Vector3 CalcHudPosition(Vector3 position)
    {
        Camera? main = GlobalContext.mainCamera;
        return main == null || mHudCamera == null
            ? position
            : mHudCamera.ViewportToWorld(main.WorldToViewport(position));
    }

    private SceneObject CreateContainer(string name)
    {
        var container = new SceneObject(name);
        container.Transform.SetParent(mHudCamera!.Transform, keepWorld: false);
        return container;
    }

    private void CreateHudCamera()
    {
        if (mHudCamera != null)
            return;
        Camera? main = GlobalContext.mainCamera;
        if (main == null)
            LogHelper.Error("GlobalContext.mainCamera is null.");
        mHudCamera = new SceneObject("HudCamera").AddComponent<Camera>();
        mHudCamera.Transform.Position = mCameraPosition;
        mHudCamera.Clear = ClearMode.Nothing;
        mHudCamera.CullingMask = 1 << Layers.IndexOf(KxHudMesh.LAYER);
        mHudCamera.Orthographic = true;
        mHudCamera.OrthographicSize = hudCameraSize;
        mHudCamera.Far = FAR_PLANE;
        mHudCamera.Depth = main == null ? 0 : main.Depth + 1;
        mHudCamera.SceneObject.AddComponent<BeforeRenderHook>().Call = UpdateMeshes;

        // The main camera must not draw the HUD space, where the texts would appear as specks in the distance.
        if (main != null)
            main.CullingMask &= ~mHudCamera.CullingMask;
        UpdateScale();
    }

    private void UpdateScale()
    {
        float aspect = (float)Screen.Width / Screen.Height;
        float height = aspect >= DESIGN_ASPECT ? WindowHelper.DesignHeight : WindowHelper.DesignWidth / aspect;
        unitPerPixel = 2 * hudCameraSize / height;
        pixelScale = Screen.Height / height;
    }

    /// <summary>
    /// Places all texts. It runs just before the frame is drawn and not with the other managers' loops, because the
    /// entities have their final positions only then. Otherwise the texts would lag behind moving entities and tremble.
    /// </summary>
    private void UpdateMeshes()
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            mesh.Loop();
        // Keep this order, because each step uses the lists of the steps before it.
        UpdateVisibility();
        UpdateCoveredAreas();
        PlaceNames();
        PlaceMarks();
    }

    /// <summary>
    /// Rebuilds the texts for the new size of the screen. Letters are only sharp in the size for which they were drawn.
    /// </summary>
    private void OnScreenResized()
    {
        UpdateScale();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            mesh.MarkMeshDirty();
    }

    private void OnFontRebuilt(Font font)
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh is KxTextMesh text)
                text.OnFontTextureRebuild(font);
    }

    /// <summary>Destroys all meshes and their camera at the end of a scene.</summary>
    private void Clear()
    {
        if (mHudCamera != null)
            EngineObject.Destroy(mHudCamera.SceneObject);
        mHudCamera = null;
        // The containers are children of the camera's object, and are destroyed with it.
        mPoolContainer = null;
        mHudTagContainers.Clear();
        mFontMats.Clear();
        mOutlineFontMats.Clear();
        mAtlasMats.Clear();
        mOutlineAtlasMats.Clear();
        DestroyAllMeshes();
    }

    private sealed class BeforeRenderHook : Behaviour
    {
        public Action? Call;

        protected override void OnBeforeRender(Camera camera) => Call?.Invoke();
    }
}
