using Engine;

namespace Kestrun.Com;

/// <summary>Changes how the surfaces of a model look, and brings back what they were.</summary>
public sealed partial class KxMaterial() : KxComponent(COM_MATERIAL), IMaterial
{
    /// <summary>What is below an object with this tag has a material component of its own.</summary>
    public const string tagName = "KxMaterial";

    /// <summary>
    /// Only renderers of objects with this tag change their look. Others can at most fade, if their shader can.
    /// </summary>
    public const string RENDER_TAG = "RenderObjectMesh";

    private const string TRANSPARENCY = "_Transparency";
    private const string RIM = "_RimIntensity";

    /// <summary>Empty until a look is wanted.</summary>
    private readonly List<Surface> mSurfaces = [];
    private readonly List<ShaderType> mFilters = [];
    private SceneObject? mShadow;

    /// <summary>The next effect changes only materials that look like this by default.</summary>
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
        Leave();
        mShadow = null;
        // What was to happen later concerns nobody any more.
        mLife++;
    }

    private void OnModelCreated(object?[] args) => UpdateComponent((SceneObject?)args[0]);

    /// <summary>
    /// What the model shows now is what it came with. Whoever has a look that lasts goes on with that, in other clothes, too.
    /// </summary>
    private void OnRenderChanged(long _)
    {
        Look? look = mLook;
        Leave();
        if (look is null)
            return;
        FindSurfaces();
        Show(look.Value, mSurfaces);
        mLook = look;
    }

    /// <summary>It came later than the look that its owner has, and takes part in that.</summary>
    private void OnShadowCreated(object?[] args)
    {
        mShadow = (SceneObject)args[0]!;
        // Otherwise it is found with all others once a look is wanted.
        if (mSurfaces.Count == 0)
            return;
        int known = mSurfaces.Count;
        AddSurfaces(mShadow);
        if (mLook is { } look)
            Show(look, mSurfaces[known..]);
    }

    /// <summary>Somebody else gets the object out of the pool, and mustn't find our looks on it.</summary>
    private void OnModelRemoved(object?[] args)
    {
        if (!ReferenceEquals(args[0], mOriginObject))
            return;
        Leave();
        mShadow = null;
    }

    private void Leave()
    {
        foreach (Surface surface in mSurfaces)
            surface.Leave();
        mSurfaces.Clear();
        mLook = null;
        mIsVanishing = false;
    }

    private void FindSurfaces()
    {
        if (mSurfaces.Count > 0 || mOriginObject == null)
            return;
        AddSurfaces(mOriginObject);
        // It is switched off while he isn't seen or jumps, and comes back with the look that he has then.
        if (mShadow != null && !mShadow.ActiveSelf)
            AddSurfaces(mShadow, inactive: true);
    }

    private void AddSurfaces(SceneObject thing, bool inactive = false)
    {
        List<Renderer> renderers = ListPool<Renderer>.Get();
        thing.GetInChildren(renderers, inactive);
        foreach (Renderer renderer in renderers)
        {
            bool isBody = renderer.SceneObject.Tag == RENDER_TAG;
            Material? shown = isBody ? null : renderer.SharedMaterial;
            if ((isBody || shown != null && shown.Has(TRANSPARENCY)) && IsOwn(renderer.Transform))
                mSurfaces.Add(new(renderer, isBody));
        }
        ListPool<Renderer>.Release(renderers);
    }

    /// <summary>The model's own object may have the tag itself.</summary>
    private bool IsOwn(Transform? node)
    {
        for (; node != null && node != mTransform; node = node.Parent)
            if (node.SceneObject.Tag == tagName)
                return false;
        return true;
    }
}
