namespace Engine;

/// <summary>How a text is to be laid out. Lengths in units of the interface.</summary>
public record struct TextSettings
{
    public Font Font;
    public int Size;
    public FontStyle Style;
    public Color Color;
    public TextAlign Align;
    /// <summary>Times the font's own distance between lines; 0 counts as 1.</summary>
    public float LineSpacing;
    public bool Rich, Wrap, Overflow, BestFit;
    public int MinSize;
    public Vector2 Extents;
    public Vector2 Pivot;
    /// <summary>
    /// Pixels of the target for one unit, so that glyphs are drawn at their true size; 0 counts as 1.
    /// </summary>
    public float Scale;
}
