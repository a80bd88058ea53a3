namespace Engine;

/// <summary>Where a text is placed in its rectangle.</summary>
public enum TextAlign
{
    UpperLeft, UpperCenter, UpperRight,
    MiddleLeft, MiddleCenter, MiddleRight,
    LowerLeft, LowerCenter, LowerRight,
}

internal static class TextAlignment
{
    /// <summary>
    /// Returns which fraction of the free space is to the left of the content (X), and which is below it (Y).
    /// </summary>
    public static Vector2 GetAnchor(this TextAlign align)
    {
        // The enum lists three columns for each of three rows, starting with the upper row.
        int column = (int)align % 3, row = (int)align / 3;
        return new(column * 0.5f, 1 - row * 0.5f);
    }
}
