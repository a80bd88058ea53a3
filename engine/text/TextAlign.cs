namespace Engine;

/// <summary>Across: left, centre, right. Down: upper, middle, lower.</summary>
public enum TextAlign
{
    UpperLeft, UpperCenter, UpperRight,
    MiddleLeft, MiddleCenter, MiddleRight,
    LowerLeft, LowerCenter, LowerRight,
}

internal static class TextAlignment
{
    /// <summary>The share of the free space that lies left of the content, and below it.</summary>
    public static Vector2 Anchor(this TextAlign align) => new((int)align % 3 * 0.5f, 1 - (int)align / 3 * 0.5f);
}
