namespace Engine;

/// <summary>
/// The values of shader properties by ID: those of a material, the defaults of a shader, or the global values. Searches
/// are linear, because there are only a few values.
/// </summary>
internal sealed class PropertySheet
{
    private int[] mIds = new int[8];
    private Vector4[] mValues = new Vector4[8];
    private int mCount;
    private readonly List<(int Id, Texture? Texture)> mTextures = [];
    private Dictionary<int, Matrix4x4>? mMatrices;

    /// <summary>
    /// Increases when a number changes. Textures don't count, because they are read again for every draw call.
    /// </summary>
    public int Version { get; private set; }

    public bool TryGetValue(int id, out Vector4 value)
    {
        int i = mIds.AsSpan(0, mCount).IndexOf(id);
        value = i < 0 ? default : mValues[i];
        return i >= 0;
    }

    public Vector4 GetValue(int id) => TryGetValue(id, out Vector4 value) ? value : default;

    public void Set(int id, Vector4 value)
    {
        int i = mIds.AsSpan(0, mCount).IndexOf(id);
        if (i >= 0 && mValues[i] == value)
            return;
        if (i < 0)
            i = AddEntry(id);
        mValues[i] = value;
        Version++;
    }

    /// <summary>Adds an entry without a value, and returns its index.</summary>
    private int AddEntry(int id)
    {
        if (mCount == mIds.Length)
        {
            Array.Resize(ref mIds, mCount * 2);
            Array.Resize(ref mValues, mCount * 2);
        }
        mIds[mCount] = id;
        mCount++;
        return mCount - 1;
    }

    /// <summary>Returns null if no texture was set, or if it was destroyed.</summary>
    public Texture? GetTexture(int id)
    {
        foreach ((int key, Texture? texture) in mTextures)
            if (key == id)
                return texture.OrNull();
        return null;
    }

    public void Set(int id, Texture? texture)
    {
        for (int i = 0; i < mTextures.Count; i++)
        {
            if (mTextures[i].Id != id)
                continue;
            mTextures[i] = (id, texture);
            return;
        }
        mTextures.Add((id, texture));
    }

    public Matrix4x4 GetMatrix(int id) =>
        mMatrices is not null && mMatrices.TryGetValue(id, out Matrix4x4 m) ? m : Matrix4x4.Identity;

    public void Set(int id, Matrix4x4 value)
    {
        mMatrices ??= [];
        mMatrices[id] = value;
        Version++;
    }

    /// <summary>
    /// Replaces all numbers and textures with those of another sheet. Matrices aren't copied, because only the global
    /// values have any.
    /// </summary>
    public void CopyFrom(PropertySheet source)
    {
        if (ReferenceEquals(source, this))
            return;
        Clear();
        for (int i = 0; i < source.mCount; i++)
            Set(source.mIds[i], source.mValues[i]);
        foreach ((int id, Texture? texture) in source.mTextures)
            Set(id, texture);
    }

    public void Clear()
    {
        mCount = 0;
        mTextures.Clear();
        mMatrices = null;
        Version++;
    }
}
