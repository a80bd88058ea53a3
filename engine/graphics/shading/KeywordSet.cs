namespace Engine;

/// <summary>The names of all enabled keywords, of a material or of all drawing.</summary>
internal sealed class KeywordSet
{
    private readonly List<string> mNames = [];

    public int Version { get; private set; }
    public IReadOnlyList<string> Names => mNames;

    public bool Has(string name) => mNames.Contains(name);

    public void Set(string name, bool on)
    {
        if (Has(name) == on)
            return;
        if (on)
            mNames.Add(name);
        else
            mNames.Remove(name);
        Version++;
    }

    public void Replace(IEnumerable<string> names)
    {
        string[] copy = [.. names.Distinct()];
        mNames.Clear();
        mNames.AddRange(copy);
        Version++;
    }

    /// <summary>Returns a bit for each of a shader's keywords that is in this set.</summary>
    public uint GetMask(List<string> keywords)
    {
        uint mask = 0;
        for (int i = 0; i < keywords.Count; i++)
            if (mNames.Contains(keywords[i]))
                mask |= 1u << i;
        return mask;
    }
}
