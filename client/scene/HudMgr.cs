using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Keeps the texts and pictures that hang above entities, and uses them again. A camera of their own draws them over the
/// world; what lies before it is flat.
/// </summary>
public sealed partial class HudMgr(SceneManager scene) : BaseMgr(scene, nameof(HudMgr)), IHudMeshes, IHudSpace
{
    private const float hudCameraSize = 10;
    private const float DESIGN_ASPECT = 1.775f;
    /// <summary>Further away than any camera looks.</summary>
    private const float FAR = 10000;

    /// <summary>Beside the world.</summary>
    private static readonly Vector3 mCameraPlace = new(-100, 0, 0);

    // Pictures lie over texts.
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

    /// <summary>The object below which all hang that belong together.</summary>
    public SceneObject? GetTagContainer(long tagId)
    {
        if (mHudCamera == null)
            return null;
        if (!mHudTagContainers.TryGetValue(tagId, out SceneObject? container))
            mHudTagContainers[tagId] = container = NewContainer(tagId.ToString(CultureInfo.InvariantCulture));
        return container;
    }

    public SceneObject? GetPoolContainer()
    {
        if (mPoolContainer == null && mHudCamera != null)
            mPoolContainer = NewContainer("HudPool");
        return mPoolContainer;
    }

    public Material? GetOrCreateFontMaterial(Font? font, KxHudMesh.HudEffectType effect)
    {
        if (font != null)
            return (effect == KxHudMesh.HudEffectType.Outline ? mOutlineFontMats : mFontMats).Get(font.Texture);
        LogHelper.Error("font is null.");
        return null;
    }

    public Material? GetOrCreatSpriteMaterial(Sprite? sprite, KxHudMesh.HudEffectType effect)
    {
        if (sprite != null)
            return (effect == KxHudMesh.HudEffectType.Outline ? mOutlineAtlasMats : mAtlasMats).Get(sprite.Texture);
        LogHelper.Error("sprite is null.");
        return null;
    }

    /// <summary>
    /// By parts of the picture, for the world may be drawn with fewer pixels than the screen has.
    /// </summary>
    public Vector3 CalcHudPosition(Vector3 position)
    {
        Camera? main = GlobalContext.mainCamera;
        return main == null || mHudCamera == null
            ? position
            : mHudCamera.ViewportToWorld(main.WorldToViewport(position));
    }

    private SceneObject NewContainer(string name)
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
        mHudCamera.Transform.Position = mCameraPlace;
        mHudCamera.Clear = ClearMode.Nothing;
        mHudCamera.CullingMask = 1 << Layers.IndexOf(KxHudMesh.LAYER);
        mHudCamera.Orthographic = true;
        mHudCamera.OrthographicSize = hudCameraSize;
        mHudCamera.Far = FAR;
        mHudCamera.Depth = main == null ? 0 : main.Depth + 1;
        mHudCamera.SceneObject.AddComponent<BeforeRender>().Call = Step;
        // In the world it would see them as specks, far away to the side.
        if (main != null)
            main.CullingMask &= ~mHudCamera.CullingMask;
        mWallLayers = Layers.Mask("Default", "ModelNormal", "GroundNormal");
        Measure();
    }

    private void Measure()
    {
        float aspect = (float)Screen.Width / Screen.Height;
        float height = aspect >= DESIGN_ASPECT ? WindowHelper.DesignHeight : WindowHelper.DesignWidth / aspect;
        unitPerPixel = 2 * hudCameraSize / height;
        pixelScale = Screen.Height / height;
    }

    /// <summary>
    /// Not with the other managers, but when the world stands as it is going to be seen: what was placed earlier would trail
    /// behind whoever moves, and tremble.
    /// </summary>
    private void Step()
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            mesh.Loop();
        Look();
        FindPanels();
        MakeRoom();
        KeepMarksClear();
    }

    /// <summary>Letters are sharp in the size in which they are seen.</summary>
    private void OnScreenResized()
    {
        Measure();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            mesh.MarkMeshDirty();
    }

    private void OnFontRebuilt(Font font)
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh is KxTextMesh text)
                text.OnFontTextureRebuild(font);
    }

    /// <summary>None of them survives its scene.</summary>
    private void Clear()
    {
        if (mHudCamera != null)
            EngineObject.Destroy(mHudCamera.SceneObject);
        mHudCamera = null;
        mPoolContainer = null;
        mHudTagContainers.Clear();
        foreach (HudMaterials materials in (HudMaterials[])[mFontMats, mOutlineFontMats, mAtlasMats, mOutlineAtlasMats])
            materials.Clear();
        ClearMeshes();
    }

    private sealed class BeforeRender : Behaviour
    {
        public Action? Call;

        protected override void OnBeforeRender(Camera camera) => Call?.Invoke();
    }
}
