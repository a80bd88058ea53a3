namespace Engine;

/// <summary>
/// A shader with values for its properties. The material also keeps values that its shader doesn't declare. They apply
/// again when the material gets a shader that declares them.
/// </summary>
public sealed class Material : EngineObject
{
    /// <summary>The queue of a material without a shader.</summary>
    private const int DEFAULT_QUEUE = 2000;
    private const int MIN_CLEANUP_COUNT = 256;

    private static readonly List<WeakReference<Material>> mInMemory = [];
    /// <summary>
    /// When <see cref="mInMemory"/> has this many entries, the references to collected materials are removed.
    /// </summary>
    private static int mNextCleanupCount = MIN_CLEANUP_COUNT;

    private readonly PropertySheet mValues = new();
    private readonly KeywordSet mKeywords = new();
    private Shader? mShader;
    private int mQueue = -1;
    private int mShaderChanges;
    private uint mKeywordBits;
    /// <summary>The shader and the versions of the keywords for which <see cref="mKeywordBits"/> was computed.</summary>
    private (int Shader, int OwnKeywords, int GlobalKeywords) mKeywordBitsKey;

    public Material(Shader? shader)
    {
        mShader = shader;
        AddToMemoryList();
    }

    /// <summary>Creates a copy with the same name, shader, values and keywords.</summary>
    public Material(Material source)
    {
        Name = source.Name;
        mShader = source.mShader;
        CopyPropertiesFrom(source);
        AddToMemoryList();
    }

    public Shader? Shader
    {
        get => mShader.OrNull();
        set
        {
            mShader = value;
            mShaderChanges++;
        }
    }

    /// <summary>
    /// The material's place in the order of drawing: materials with a lower queue are drawn first. By default this is
    /// the queue of the shader. Setting -1 restores the default.
    /// </summary>
    public int Queue
    {
        get
        {
            if (mQueue >= 0)
                return mQueue;
            return mShader == null ? DEFAULT_QUEUE : mShader.Queue;
        }
        set => mQueue = value;
    }

    public int PassCount => mShader == null ? 0 : mShader.PassCount;
    public Color Color { get => GetColor(PropertyIds.Color); set => Set(PropertyIds.Color, value); }
    public Texture? MainTexture
    {
        get => GetTexture(PropertyIds.MainTexture);
        set => Set(PropertyIds.MainTexture, value);
    }

    /// <summary>True if the shader declares a property of this name.</summary>
    public bool Has(string name) => Has(PropertyIds.GetId(name));
    public bool Has(int id) => mShader != null && mShader.HasProperty(id);

    public float GetFloat(string name) => GetFloat(PropertyIds.GetId(name));
    public float GetFloat(int id) => GetVector(id).X;
    public Color GetColor(string name) => GetColor(PropertyIds.GetId(name));
    public Color GetColor(int id)
    {
        Vector4 v = GetVector(id);
        return new(v.X, v.Y, v.Z, v.W);
    }
    public Vector4 GetVector(string name) => GetVector(PropertyIds.GetId(name));
    public Vector4 GetVector(int id) => TryGetValue(id, out Vector4 value) ? value : default;
    public Texture? GetTexture(string name) => GetTexture(PropertyIds.GetId(name));
    public Texture? GetTexture(int id) => mValues.GetTexture(id);

    public void Set(string name, float value) => Set(PropertyIds.GetId(name), value);
    public void Set(int id, float value) => mValues.Set(id, new Vector4(value, 0, 0, 0));
    public void Set(string name, Color value) => Set(PropertyIds.GetId(name), value);
    public void Set(int id, Color value) => mValues.Set(id, new Vector4(value.R, value.G, value.B, value.A));
    public void Set(string name, Vector4 value) => Set(PropertyIds.GetId(name), value);
    public void Set(int id, Vector4 value) => mValues.Set(id, value);
    public void Set(string name, Texture? value) => Set(PropertyIds.GetId(name), value);
    public void Set(int id, Texture? value) => mValues.Set(id, value);

    public string[] Keywords { get => [.. mKeywords.Names]; set => mKeywords.Replace(value); }
    public void SetKeyword(string keyword, bool on) => mKeywords.Set(keyword, on);
    public bool HasKeyword(string keyword) => mKeywords.Has(keyword);

    /// <summary>
    /// Replaces all values, the keywords and the queue with those of another material. The shader stays the same.
    /// </summary>
    public void CopyPropertiesFrom(Material source)
    {
        mValues.CopyFrom(source.mValues);
        mKeywords.Replace(source.mKeywords.Names);
        mQueue = source.mQueue;
    }

    /// <summary>
    /// The ID of the only renderer that uses this material; 0 if several renderers may share the material.
    /// </summary>
    internal int CopiedForRenderer { get; init; }

    /// <summary>
    /// Increases when the shader or a number changes, so that the changed numbers are sent to the GPU.
    /// </summary>
    internal int Version => mValues.Version + mShaderChanges;

    /// <summary>
    /// Finds the material's own value or, if it has none, the shader's default. Returns false if there is neither.
    /// </summary>
    internal bool TryGetValue(int id, out Vector4 value)
    {
        if (mValues.TryGetValue(id, out value))
            return true;
        return mShader != null && mShader.Defaults.TryGetValue(id, out value);
    }

    /// <summary>Returns a bit for each of the shader's keywords that is enabled in this material or globally.</summary>
    internal uint GetKeywordBits(Shader shader)
    {
        (int, int, int) key = (shader.SortId, mKeywords.Version, Graphics.Keywords.Version);
        if (mKeywordBitsKey == key)
            return mKeywordBits;
        mKeywordBitsKey = key;
        mKeywordBits = mKeywords.GetMask(shader.Keywords) | Graphics.Keywords.GetMask(shader.Keywords);
        return mKeywordBits;
    }

    internal static IEnumerable<Material> GetAllInMemory()
    {
        foreach (WeakReference<Material> reference in mInMemory.ToArray())
        {
            bool isInMemory = reference.TryGetTarget(out Material? material);
            if (isInMemory && material != null)
                yield return material;
        }
    }

    internal static void Reset() => mInMemory.Clear();

    private void AddToMemoryList()
    {
        if (mInMemory.Count >= mNextCleanupCount)
        {
            mInMemory.RemoveAll(reference => !reference.TryGetTarget(out Material? material) || material.IsDestroyed);
            mNextCleanupCount = mInMemory.Count * 2 + MIN_CLEANUP_COUNT;
        }
        mInMemory.Add(new WeakReference<Material>(this));
    }
}
