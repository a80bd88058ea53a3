namespace Engine;

/// <summary>
/// The place of a character's image. MinX to MaxY are its edges in pixels, relative to the start of the character on
/// the baseline. LowerLeft to LowerRight are its corners in the font's texture.
/// </summary>
public struct Glyph
{
    public float MinX, MinY, MaxX, MaxY;
    public float Advance;
    public Vector2 LowerLeft, UpperLeft, UpperRight, LowerRight;
}
