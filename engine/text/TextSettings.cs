namespace Engine;

/// <summary>The settings for laying out a text. Lengths are in units of the interface.</summary>
public record struct TextSettings
{
    public Font Font;
    public int Size;
    public FontStyle Style;
    public Color Color;
    public TextAlign Align;
    /// <summary>A factor for the distance between lines that the font defines; 0 counts as 1.</summary>
    public float LineSpacing;
    public bool Rich, Wrap, Overflow, BestFit;
    public int MinSize;
    public Vector2 Extents;
    public Vector2 Pivot;
    /// <summary>
    /// The number of pixels per unit of the interface. Glyphs are drawn in the resulting size, so that they are sharp;
    /// 0 counts as 1.
    /// </summary>
    public float Scale;
}
