namespace Engine;

/// <summary>
/// A shader with values. Values that the shader doesn't declare are kept too, and count again when a shader that does
/// takes its place.
/// </summary>
public sealed class Material : EngineObject
{
    private static readonly List<WeakReference<Material>> mInMemory = [];
    private static int mNextCleaning = 256;

    private readonly PropertySheet mValues = new();
    private readonly KeywordSet mKeywords = new();
    private Shader? mShader;
    private int mQueue = -1;
    private int mShaderChanges;
    private (int Shader, int Own, int Global) mVariantOf;
    private uint mVariant;

    public Material(Shader? shader)
    {
        mShader = shader;
        Remember();
    }

    /// <summary>A copy with the same name, shader, values and keywords.</summary>
    public Material(Material source)
    {
        Name = source.Name;
        mShader = source.mShader;
        CopyPropertiesFrom(source);
        Remember();
    }

    public Shader? Shader
    {
        get => mShader == null ? null : mShader;
        set
        {
            mShader = value;
            mShaderChanges++;
        }
    }

    /// <summary>The shader's unless set; -1 gives it back to the shader.</summary>
    public int Queue
    {
        get => mQueue >= 0 ? mQueue : mShader == null ? 2000 : mShader.Queue;
        set => mQueue = value;
    }

    public int PassCount => mShader == null ? 0 : mShader.PassCount;
    public Color Color { get => GetColor(PropertyIds.Color); set => Set(PropertyIds.Color, value); }
    public Texture? MainTexture
    {
        get => GetTexture(PropertyIds.MainTexture);
        set => Set(PropertyIds.MainTexture, value);
    }

    /// <summary>Whether the shader declares the value.</summary>
    public bool Has(string name) => Has(PropertyIds.Of(name));
    public bool Has(int id) => mShader != null && mShader.HasProperty(id);

    public float GetFloat(string name) => GetFloat(PropertyIds.Of(name));
    public float GetFloat(int id) => GetVector(id).X;
    public Color GetColor(string name) => GetColor(PropertyIds.Of(name));
    public Color GetColor(int id) => GetVector(id) is var v ? new(v.X, v.Y, v.Z, v.W) : default;
    public Vector4 GetVector(string name) => GetVector(PropertyIds.Of(name));
    public Vector4 GetVector(int id) => FindValue(id, out Vector4 value) ? value : default;
    public Texture? GetTexture(string name) => GetTexture(PropertyIds.Of(name));
    public Texture? GetTexture(int id) => mValues.GetTexture(id);

    public void Set(string name, float value) => Set(PropertyIds.Of(name), value);
    public void Set(int id, float value) => mValues.Set(id, new Vector4(value, 0, 0, 0));
    public void Set(string name, Color value) => Set(PropertyIds.Of(name), value);
    public void Set(int id, Color value) => mValues.Set(id, new Vector4(value.R, value.G, value.B, value.A));
    public void Set(string name, Vector4 value) => Set(PropertyIds.Of(name), value);
    public void Set(int id, Vector4 value) => mValues.Set(id, value);
    public void Set(string name, Texture? value) => Set(PropertyIds.Of(name), value);
    public void Set(int id, Texture? value) => mValues.Set(id, value);

    public string[] Keywords { get => [.. mKeywords.Names]; set => mKeywords.Replace(value); }
    public void SetKeyword(string keyword, bool on) => mKeywords.Set(keyword, on);
    public bool HasKeyword(string keyword) => mKeywords.Has(keyword);

    /// <summary>Takes over all values, the keywords and the queue, and drops its own; the shader stays.</summary>
    public void CopyPropertiesFrom(Material source)
    {
        mValues.CopyFrom(source.mValues);
        mKeywords.Replace(source.mKeywords.Names);
        mQueue = source.mQueue;
    }

    /// <summary>The renderer that alone shows it, by its id; 0 for one that anybody may show.</summary>
    internal int CopiedFor { get; init; }

    /// <summary>Grows with every change that a compiled shader has to be told.</summary>
    internal int Version => mValues.Version + mShaderChanges;

    /// <summary>Its own value, or what the shader declares.</summary>
    internal bool FindValue(int id, out Vector4 value)
    {
        if (mValues.TryGetValue(id, out value))
            return true;
        return mShader != null && mShader.Defaults.TryGetValue(id, out value);
    }

    /// <summary>The keywords that are on here or for everything, as a shader counts them.</summary>
    internal uint VariantOf(Shader shader)
    {
        (int, int, int) now = (shader.SortId, mKeywords.Version, Graphics.Keywords.Version);
        if (mVariantOf == now)
            return mVariant;
        mVariantOf = now;
        return mVariant = mKeywords.MaskIn(shader.Keywords) | Graphics.Keywords.MaskIn(shader.Keywords);
    }

    internal static IEnumerable<Material> InMemory()
    {
        foreach (WeakReference<Material> reference in mInMemory.ToArray())
            if (reference.TryGetTarget(out Material? material) && material != null)
                yield return material;
    }

    internal static void Reset() => mInMemory.Clear();

    private void Remember()
    {
        if (mInMemory.Count >= mNextCleaning)
        {
            mInMemory.RemoveAll(r => !r.TryGetTarget(out Material? m) || m.IsDestroyed);
            mNextCleaning = mInMemory.Count * 2 + 256;
        }
        mInMemory.Add(new WeakReference<Material>(this));
    }
}
