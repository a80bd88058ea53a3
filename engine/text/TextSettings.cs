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
    /// <summary>
    /// True if tags are applied (Rich), if lines are broken at the edge of the rectangle (Wrap), and if lines below the
    /// rectangle are visible (Overflow).
    /// </summary>
    public bool Rich, Wrap, Overflow;
    /// <summary>
    /// True if the text shrinks until it fits into the rectangle, but not below <see cref="MinSize"/>.
    /// </summary>
    public bool BestFit;
    public int MinSize;
    /// <summary>The width and height of the rectangle for the text.</summary>
    public Vector2 Extents;
    /// <summary>The point of the rectangle at which the coordinates of the result begin, from 0 to 1 on each axis.</summary>
    public Vector2 Pivot;
    /// <summary>
    /// The number of pixels per unit of the interface. Glyphs are drawn in the resulting size, so that they are sharp;
    /// 0 counts as 1.
    /// </summary>
    public float Scale;
}
