namespace Engine;

/// <summary>
/// Shader values by id: those of a material, a shader's defaults, or the globals. There are few: it searches in a row.
/// </summary>
internal sealed class PropertySheet
{
    private int[] mIds = new int[8];
    private Vector4[] mValues = new Vector4[8];
    private int mCount;
    private readonly List<(int Id, Texture? Texture)> mTextures = [];
    private Dictionary<int, Matrix4x4>? mMatrices;

    /// <summary>Grows with every change of a number; textures are looked at anew with every drawing.</summary>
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
        {
            if (mCount == mIds.Length)
            {
                Array.Resize(ref mIds, mCount * 2);
                Array.Resize(ref mValues, mCount * 2);
            }
            i = mCount++;
            mIds[i] = id;
        }
        mValues[i] = value;
        Version++;
    }

    /// <summary>Null where none was set, and for a destroyed one.</summary>
    public Texture? GetTexture(int id)
    {
        foreach ((int key, Texture? texture) in mTextures)
            if (key == id)
                return texture == null ? null : texture;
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

    /// <summary>Becomes the same: what the source doesn't have goes.</summary>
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
