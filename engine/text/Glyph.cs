namespace Engine;

/// <summary>Where a character's picture lies: a box relative to the baseline, and its corners in the atlas.</summary>
public struct Glyph
{
    public float MinX, MinY, MaxX, MaxY;
    public float Advance;
    public Vector2 LowerLeft, UpperLeft, UpperRight, LowerRight;
}
