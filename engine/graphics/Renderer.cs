namespace Engine;

/// <summary>Something that cameras draw. Works the same without a window, visibility included.</summary>
public abstract class Renderer : Component
{
    private Material?[] mMaterials = [];
    /// <summary>Materials that are this renderer's own, and those of them that it made and has to destroy.</summary>
    private readonly List<Material> mOwn = [], mCopies = [];

    public bool Enabled { get; set; } = true;

    /// <summary>Active, enabled and inside a camera's view when cameras last looked.</summary>
    public bool IsVisible => Enabled && SeenRound == Renderers.Round && !IsDestroyed && SceneObject.ActiveInHierarchy;

    /// <summary>In world space, from the transform as it is now.</summary>
    public abstract Bounds Bounds { get; }

    /// <summary>As assigned, one a submesh; holes are allowed.</summary>
    public Material?[] SharedMaterials { get => [.. mMaterials]; set => mMaterials = [.. value]; }

    [NotCopied]
    public Material? SharedMaterial
    {
        get => MaterialOf(0);
        set => SetFirst(value);
    }

    /// <summary>This renderer's own copies, made on the first read and destroyed with it.</summary>
    [NotCopied]
    public Material?[] Materials
    {
        get
        {
            for (int i = 0; i < mMaterials.Length; i++)
                mMaterials[i] = Owned(mMaterials[i]);
            return [.. mMaterials];
        }
        set
        {
            SharedMaterials = value;
            foreach (Material? material in mMaterials)
                if (material != null && !mOwn.Contains(material))
                    mOwn.Add(material);
        }
    }

    [NotCopied]
    public Material? Material
    {
        get => mMaterials.Length == 0 ? null : mMaterials[0] = Owned(mMaterials[0]);
        set
        {
            SetFirst(value);
            if (value != null && !mOwn.Contains(value))
                mOwn.Add(value);
        }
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

    /// <summary>Puts what is to be drawn into the camera's list; called for each camera that sees the bounds.</summary>
    internal virtual void Collect(Camera camera, DrawList list) { }

    internal override void Activated() => Renderers.Add(this);
    internal override void Deactivated() => Renderers.Remove(this);

    /// <summary>A copy gets own copies of the materials that are the source's own, and would go with it.</summary>
    internal override void CopyFrom(Component source, Copier copier)
    {
        for (int i = 0; i < mMaterials.Length; i++)
        {
            Material? material = mMaterials[i];
            if (material != null && ((Renderer)source).mCopies.Contains(material))
                mMaterials[i] = Owned(material);
        }
    }

    internal override void Released()
    {
        foreach (Material copy in mCopies)
            Destroy(copy);
        mCopies.Clear();
    }

    private protected Material? MaterialOf(int submesh) =>
        submesh < mMaterials.Length && mMaterials[submesh] is { IsDestroyed: false } material ? material : null;

    private void SetFirst(Material? material)
    {
        if (mMaterials.Length == 0)
            mMaterials = [material];
        else
            mMaterials[0] = material;
    }

    private Material? Owned(Material? material)
    {
        if (material == null || mOwn.Contains(material))
            return material;
        var copy = new Material(material);
        mOwn.Add(copy);
        mCopies.Add(copy);
        return copy;
    }
}
