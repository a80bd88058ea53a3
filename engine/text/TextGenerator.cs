namespace Engine;

/// <summary>Across: left, centre, right. Down: upper, middle, lower.</summary>
public enum TextAlign { UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter, LowerRight }

public record struct TextSettings
{
    public Font Font;
    public int Size;
    public FontStyle Style;
    public Color Color;
    public TextAlign Align;
    public float LineSpacing;
    public bool Rich, Wrap, Overflow, BestFit;
    public int MinSize;
    public Vector2 Extents;
    public Vector2 Pivot;
    /// <summary>Pixels of the target for one unit, so that glyphs are drawn at their true size.</summary>
    public float Scale;
}

public record struct TextLine(int Start, float Top, float Height, float Width);

/// <summary>
/// Lays out text: four vertices for every character of the string, those of tags included (with no area), so that
/// position i × 4 belongs to character i.
/// </summary>
public sealed class TextGenerator
{
    public List<UIVertex> Vertices { get; } = [];
    public List<TextLine> Lines { get; } = [];
    /// <summary>Cursor position in front of every character, and after the last.</summary>
    public List<Vector2> Carets { get; } = [];
    public int VisibleCharacters => throw new NotImplementedException();
    /// <summary>False when nothing had to be done.</summary>
    public bool Populate(string text, in TextSettings settings) => throw new NotImplementedException();
    public float PreferredWidth(string text, in TextSettings settings) => throw new NotImplementedException();
    public float PreferredHeight(string text, in TextSettings settings) => throw new NotImplementedException();
    public void Invalidate() => throw new NotImplementedException();
}
