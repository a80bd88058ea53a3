using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>
/// The base class of everything that cameras draw. A derived class overrides <see cref="Bounds"/> to return the space
/// that it fills, and <see cref="AddToDrawList"/> to draw itself. Without a window nothing is drawn, but
/// <see cref="IsVisible"/> still works.
/// </summary>
public abstract class Renderer : Component
{
    private Material?[] mMaterials = [];

    public bool Enabled { get; set; } = true;

    /// <summary>True if the renderer is active and enabled, and was in view of a camera in the last frame.</summary>
    public bool IsVisible
    {
        get
        {
            bool isInView = LastSeenRound == Renderers.Round;
            return Enabled && isInView && !IsDestroyed && SceneObject.ActiveInHierarchy;
        }
    }

    /// <summary>The box around the renderer in world space, computed from its current transform.</summary>
    public abstract Bounds Bounds { get; }

    /// <summary>
    /// The bounds that cameras and lights use. These read the bounds many times per frame, so a derived class may
    /// return a value that it computed earlier in the frame.
    /// </summary>
    internal virtual Bounds CachedBounds => Bounds;

    /// <summary>
    /// The materials as they were assigned, one for each submesh. Entries may be null. Setting null clears the list.
    /// </summary>
    [AllowNull]
    public Material?[] SharedMaterials { get => [.. mMaterials]; set => mMaterials = value is null ? [] : [.. value]; }

    [NotCopied]
    public Material? SharedMaterial
    {
        get => GetMaterial(0);
        set
        {
            if (mMaterials.Length == 0)
                mMaterials = [value];
            else
                mMaterials[0] = value;
        }
    }

    /// <summary>
    /// The renderer's own copies of its materials, which are created by the first access. Changing a copy doesn't
    /// affect other renderers. A material that is assigned here isn't copied until the next access.
    /// </summary>
    [NotCopied, AllowNull]
    public Material?[] Materials
    {
        get
        {
            for (int i = 0; i < mMaterials.Length; i++)
                mMaterials[i] = GetOwnCopy(mMaterials[i]);
            return [.. mMaterials];
        }
        set => SharedMaterials = value;
    }

    /// <summary>The first of <see cref="Materials"/>.</summary>
    [NotCopied]
    public Material? Material
    {
        get
        {
            if (mMaterials.Length == 0)
                return null;
            mMaterials[0] = GetOwnCopy(mMaterials[0]);
            return mMaterials[0];
        }
        set => SharedMaterial = value;
    }

    public int LightMapIndex { get; set; } = -1;
    /// <summary>The scale (x, y) and offset (z, w) of the renderer's area in its light map.</summary>
    public Vector4 LightMapOffset { get; set; } = new(1, 1, 0, 0);
    /// <summary>True if the renderer casts shadows.</summary>
    public bool CastShadows { get; set; } = true;
    /// <summary>True if shadows of other renderers appear on this one.</summary>
    public bool ReceiveShadows { get; set; } = true;
    /// <summary>The order of transparent renderers in the same queue. Higher values are drawn later.</summary>
    public int Order { get; set; }

    /// <summary>
    /// A number that changes whenever the renderer's shadow may have changed. It is 0 for renderers without a shadow,
    /// such as particles.
    /// </summary>
    internal virtual long ShadowVersion => 0;

    /// <summary>The renderer's position in the list of active renderers; -1 if it isn't active.</summary>
    internal int ActiveIndex { get; set; } = -1;
    /// <summary>The value of <see cref="Renderers.Round"/> when a camera last saw the renderer.</summary>
    internal int LastSeenRound { get; set; }

    /// <summary>Called after an animation has moved the objects of the renderer's tree in this frame.</summary>
    internal virtual void OnPoseUpdated() { }

    /// <summary>Adds what must be drawn to a camera's list. Called for each camera that sees the bounds.</summary>
    protected internal virtual void AddToDrawList(Camera camera, DrawList list) { }

    /// <summary>
    /// Marks the tree of objects as changed, so that components with a list of the renderers below them update this
    /// list.
    /// </summary>
    internal override void FinishCreation() => Transform.MarkTreeChanged();

    internal override void OnActivated() => Renderers.Add(this);
    internal override void OnDeactivated() => Renderers.Remove(this);

    /// <summary>
    /// Makes new copies of the materials that only the original renderer uses, so that changes to one renderer don't
    /// affect the other.
    /// </summary>
    internal override void CopyFrom(Component source, Copier copier)
    {
        for (int i = 0; i < mMaterials.Length; i++)
        {
            Material? material = mMaterials[i];
            if (material is not null && material.CopiedForRenderer == source.InstanceId)
                mMaterials[i] = GetOwnCopy(material);
        }
    }

    /// <summary>Returns the material of a submesh; null if there is none or it was destroyed.</summary>
    protected Material? GetMaterial(int submesh) => submesh < mMaterials.Length ? mMaterials[submesh].OrNull() : null;

    /// <summary>Returns a copy of a material, or the material itself if it already belongs to this renderer.</summary>
    private Material? GetOwnCopy(Material? material)
    {
        if (material == null || material.CopiedForRenderer == InstanceId)
            return material;
        return new Material(material) { CopiedForRenderer = InstanceId };
    }
}
