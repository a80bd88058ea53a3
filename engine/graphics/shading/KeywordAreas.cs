namespace Engine;

/// <summary>
/// Global keywords whose effect is limited to a box, such as the light of a lamp. A part of a large mesh is drawn
/// without these keywords if it lies outside all boxes and the sun never reaches it.
/// </summary>
internal static class KeywordAreas
{
    private static readonly List<(string Keyword, Bounds Box)> mAll = [];

    /// <param name="box">The area in which the keyword applies; null if it applies everywhere.</param>
    public static void Set(string keyword, in Bounds? box)
    {
        for (int i = mAll.Count - 1; i >= 0; i--)
            if (mAll[i].Keyword == keyword)
                mAll.RemoveAt(i);
        if (box is { } area)
            mAll.Add((keyword, area));
    }

    public static void Reset() => mAll.Clear();

    /// <summary>Returns the bits of a shader's keywords that only apply inside a box.</summary>
    public static uint GetMask(List<string> keywords)
    {
        uint mask = 0;
        foreach ((string keyword, Bounds _) in mAll)
        {
            int index = keywords.IndexOf(keyword);
            if (index >= 0)
                mask |= 1u << index;
        }
        return mask;
    }

    /// <summary>True if any keyword with a box applies somewhere in the given area.</summary>
    public static bool IsAnyActiveIn(in Bounds area)
    {
        foreach ((string _, Bounds box) in mAll)
            if (box.Intersects(area))
                return true;
        return false;
    }
}
