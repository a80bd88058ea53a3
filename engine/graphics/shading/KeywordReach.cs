namespace Engine;

/// <summary>
/// Global keywords that change nothing outside of a box, such as that of a lamp. Where the sun never gets either, the rest of a large
/// thing is drawn without them.
/// </summary>
internal static class KeywordReach
{
    private static readonly List<(string Keyword, Bounds Box)> mAll = [];

    /// <param name="box">Null for a keyword that counts everywhere.</param>
    public static void Set(string keyword, in Bounds? box)
    {
        for (int i = mAll.Count - 1; i >= 0; i--)
            if (mAll[i].Keyword == keyword)
                mAll.RemoveAt(i);
        if (box is { } place)
            mAll.Add((keyword, place));
    }

    public static void Reset() => mAll.Clear();

    /// <summary>A bit for each of a shader's keywords that doesn't count everywhere.</summary>
    public static uint MaskIn(List<string> keywords)
    {
        uint mask = 0;
        foreach ((string keyword, Bounds _) in mAll)
            if (keywords.IndexOf(keyword) is >= 0 and var at)
                mask |= 1u << at;
        return mask;
    }

    /// <summary>Whether one of them counts somewhere in a box.</summary>
    public static bool Meets(in Bounds place)
    {
        foreach ((string _, Bounds box) in mAll)
            if (box.Intersects(place))
                return true;
        return false;
    }
}
