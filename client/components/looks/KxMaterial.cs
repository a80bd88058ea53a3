using Engine;

namespace Kestrun.Com;

/// <summary>Changes the look of a model's materials, and restores it.</summary>
public sealed partial class KxMaterial() : KxComponent(COM_MATERIAL), IMaterial
{
    /// <summary>
    /// The tag of objects that have their own material component. This component ignores them and everything below
    /// them.
    /// </summary>
    public const string tagName = "KxMaterial";

    /// <summary>
    /// The tag of objects whose renderers can get any look. The only look for other renderers is the transparent one, and
    /// only if their shader supports it.
    /// </summary>
    public const string RENDER_TAG = "RenderObjectMesh";

    private const string TRANSPARENCY = "_Transparency";
    private const string RIM_INTENSITY = "_RimIntensity";

    /// <summary>The renderers of the model. Empty until a look is needed.</summary>
    private readonly List<RendererMaterials> mRenderers = [];
    private readonly List<ShaderType> mFilters = [];
    private SceneObject? mShadow;

    /// <summary>Limits the next effect to materials that have one of these types by default.</summary>
    public void SetShaderTypeFilters(params ReadOnlySpan<ShaderType> types)
    {
        mFilters.Clear();
        mFilters.AddRange(types);
    }

    public void ClearShaderTypeFilters() => mFilters.Clear();

    protected override void Init()
    {
        AddEvent(ComEvent.MODEL_CREATED_EVENT, OnModelCreated);
        AddEvent(ComEvent.MODEL_RENDER_EVENT, OnRenderChanged);
        AddEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
        AddEvent(ComEvent.MODEL_SHADOW_EVENT, OnShadowCreated);
    }

    protected override void UnInit()
    {
        RestoreMaterials();
        mShadow = null;
        // Delayed actions of the last owner must not run any more.
        mOwnerVersion++;
    }

    private void OnModelCreated(object?[] args) => UpdateComponent((SceneObject?)args[0]);

    /// <summary>
    /// Called when the model has other renderers, for example after a change of clothes. The current look is applied to
    /// them too, unless it is a short one, such as the flash for a hit. A dead entity continues to fade out.
    /// </summary>
    private void OnRenderChanged(long _)
    {
        // Remember these values, because RestoreMaterials resets them.
        Look? look = mLook;
        bool wasFadingOut = mIsFadingOut;
        RestoreMaterials();
        if (look is null)
        {
            if (wasFadingOut)
                ContinueFadeOut();
            return;
        }
        CollectRenderers();
        ApplyLook(look.Value, mRenderers);
        mLook = look;
    }

    /// <summary>Applies the current look to the shadow, which can be loaded later than the model.</summary>
    private void OnShadowCreated(object?[] args)
    {
        mShadow = (SceneObject)args[0]!;
        // If no look is needed yet, the shadow is found later together with all other renderers.
        if (mRenderers.Count == 0)
            return;
        int oldCount = mRenderers.Count;
        AddRenderers(mShadow);
        if (mLook is { } look)
            ApplyLook(look, mRenderers[oldCount..]);
    }

    /// <summary>
    /// Restores the materials before the object returns to the pool, because another entity can get it.
    /// </summary>
    private void OnModelRemoved(object?[] args)
    {
        if (!ReferenceEquals(args[0], mOriginObject))
            return;
        RestoreMaterials();
        mShadow = null;
    }

    private void RestoreMaterials()
    {
        foreach (RendererMaterials renderer in mRenderers)
            renderer.Restore();
        mRenderers.Clear();
        mLook = null;
        mIsFadingOut = false;
    }

    private void CollectRenderers()
    {
        if (mRenderers.Count > 0 || mOriginObject == null)
            return;
        AddRenderers(mOriginObject);
        // The shadow is inactive while the entity is hidden or jumps. When it is active again, it must have the current
        // look.
        if (mShadow != null && !mShadow.ActiveSelf)
            AddRenderers(mShadow, inactive: true);
    }

    /// <param name="inactive">True to include the renderers of inactive objects.</param>
    private void AddRenderers(SceneObject sceneObject, bool inactive = false)
    {
        List<Renderer> renderers = ListPool<Renderer>.Get();
        sceneObject.GetInChildren(renderers, inactive);
        foreach (Renderer renderer in renderers)
        {
            bool isBody = renderer.SceneObject.Tag == RENDER_TAG;
            if ((isBody || CanBeTransparent(renderer)) && BelongsToModel(renderer.Transform))
                mRenderers.Add(new(renderer, isBody));
        }
        ListPool<Renderer>.Release(renderers);
    }

    private static bool CanBeTransparent(Renderer renderer)
    {
        Material? material = renderer.SharedMaterial;
        return material != null && material.Has(TRANSPARENCY);
    }

    /// <summary>
    /// Returns whether this component can change the look of an object. It can't if the object belongs to another
    /// material component (see <see cref="tagName"/>). The model's own object can have that tag too, so it isn't
    /// checked.
    /// </summary>
    private bool BelongsToModel(Transform? node)
    {
        while (node != null && node != mTransform)
        {
            // Another material component changes the objects below this one.
            if (node.SceneObject.Tag == tagName)
                return false;
            node = node.Parent;
        }
        return true;
    }
}
