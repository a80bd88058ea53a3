using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>
/// Something that cameras draw. Works the same without a window, visibility included. A game's own renderers say where
/// they are (<see cref="Bounds"/>) and what there is to draw (<see cref="Collect"/>).
/// </summary>
public abstract class Renderer : Component
{
    private Material?[] mMaterials = [];

    public bool Enabled { get; set; } = true;

    /// <summary>Active, enabled and inside a camera's view when cameras last looked.</summary>
    public bool IsVisible => Enabled && SeenRound == Renderers.Round && !IsDestroyed && SceneObject.ActiveInHierarchy;

    /// <summary>In world space, from the transform as it is now.</summary>
    public abstract Bounds Bounds { get; }

    /// <summary>The bounds for cameras and lights, which ask for them again and again in a frame.</summary>
    internal virtual Bounds BoundsInFrame => Bounds;

    /// <summary>As assigned, one a submesh; holes are allowed, and null stands for none at all.</summary>
    [AllowNull]
    public Material?[] SharedMaterials { get => [.. mMaterials]; set => mMaterials = value is null ? [] : [.. value]; }

    [NotCopied]
    public Material? SharedMaterial
    {
        get => MaterialOf(0);
        set
        {
            if (mMaterials.Length == 0)
                mMaterials = [value];
            else
                mMaterials[0] = value;
        }
    }

    /// <summary>
    /// Copies that nobody else shows, made on the first read. They belong to whoever reads them. What is assigned stays
    /// whose it was, and is copied by the next read.
    /// </summary>
    [NotCopied, AllowNull]
    public Material?[] Materials
    {
        get
        {
            for (int i = 0; i < mMaterials.Length; i++)
                mMaterials[i] = OwnCopy(mMaterials[i]);
            return [.. mMaterials];
        }
        set => SharedMaterials = value;
    }

    /// <summary>The first of <see cref="Materials"/>.</summary>
    [NotCopied]
    public Material? Material
    {
        get => mMaterials.Length == 0 ? null : mMaterials[0] = OwnCopy(mMaterials[0]);
        set => SharedMaterial = value;
    }

    public int LightMapIndex { get; set; } = -1;
    /// <summary>Scale in x and y, offset in z and w.</summary>
    public Vector4 LightMapOffset { get; set; } = new(1, 1, 0, 0);
    /// <summary>Whether it throws shadows where a light wants them.</summary>
    public bool CastShadows { get; set; } = true;
    /// <summary>Whether shadows fall on it.</summary>
    public bool ReceiveShadows { get; set; } = true;
    /// <summary>Breaks ties between transparent renderers of one queue; higher is drawn later.</summary>
    public int Order { get; set; }

    /// <summary>Changes whenever its shadow may have changed; 0 for what throws none, such as particles.</summary>
    internal virtual long ShadowStamp => 0;

    internal int ActiveIndex { get; set; } = -1;
    internal int SeenRound { get; set; }

    /// <summary>Its tree has been posed for this frame.</summary>
    internal virtual void Posed() { }

    /// <summary>Puts what is to be drawn into the camera's list; called for each camera that sees the bounds.</summary>
    protected internal virtual void Collect(Camera camera, DrawList list) { }

    /// <summary>Whoever keeps the renderers of a tree looks for them anew.</summary>
    internal override void Create() => Transform.MarkTreeChanged();

    internal override void Activated() => Renderers.Add(this);
    internal override void Deactivated() => Renderers.Remove(this);

    /// <summary>What only the source shows mustn't change the copy.</summary>
    internal override void CopyFrom(Component source, Copier copier)
    {
        for (int i = 0; i < mMaterials.Length; i++)
            if (mMaterials[i] is { } material && material.CopiedFor == source.InstanceId)
                mMaterials[i] = OwnCopy(material);
    }

    /// <summary>The material of a submesh; null for a hole, and for a destroyed one.</summary>
    protected Material? MaterialOf(int submesh) =>
        submesh < mMaterials.Length && mMaterials[submesh] is { IsDestroyed: false } material ? material : null;

    private Material? OwnCopy(Material? material) =>
        material == null || material.CopiedFor == InstanceId
            ? material
            : new Material(material) { CopiedFor = InstanceId };
}
