using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A line of characters. Lengths are in pixels.</summary>
internal record struct LayoutLine(int Start, int End)
{
    /// <summary>The width of the line without the spaces at its end.</summary>
    public float Width;
    public float Ascent;
    /// <summary>The height of the line, and the distance from its top to the top of the next line.</summary>
    public float Height, Advance;
}

/// <summary>
/// Breaks a text into lines. All lengths are whole pixels. All texts share one instance, because its results are used
/// immediately and only on the main thread.
/// </summary>
internal sealed class TextLayout
{
    /// <summary>
    /// A number of pixels that is added to the maximum width. So a text isn't wrapped because of rounding errors if its
    /// rectangle is exactly as wide as the measured text.
    /// </summary>
    private const float TOLERANCE = 0.5f;
    /// <summary>
    /// The height of the middle of capital letters above the baseline, as a fraction of the font's ascent. Boxes for
    /// icons are centred at this height.
    /// </summary>
    private const float CAPITAL_MIDDLE = 0.38f;

    private readonly TextMarkup mMarkup = new();
    private readonly List<TextCell> mCells = [];
    private readonly List<LayoutLine> mLines = [];

    public static TextLayout Shared { get; } = new();

    public Span<TextCell> Cells => CollectionsMarshal.AsSpan(mCells);
    public ReadOnlySpan<LayoutLine> Lines => CollectionsMarshal.AsSpan(mLines);
    public float Width { get; private set; }
    public float Height { get; private set; }
    /// <summary>True if a word was cut because it is wider than a whole line.</summary>
    public bool HasCutWords { get; private set; }

    /// <param name="maxWidth">The maximum width of a line in pixels; 0 for no limit.</param>
    public void LayOut(string text, in TextSettings settings, float scale, float maxWidth)
    {
        CollectionsMarshal.SetCount(mCells, text.Length);
        mMarkup.Read(text, settings, scale, Cells);
        BreakLines(text, settings.Font, maxWidth > 0 ? maxWidth + TOLERANCE : float.PositiveInfinity);
        Measure(settings, scale);
    }

    /// <summary>Returns the height of the lower edge of an icon's box above the baseline, in pixels.</summary>
    public static float GetBoxBottom(Font font, int lineSize, int height) =>
        MathF.Round(font.Ascent(lineSize) * CAPITAL_MIDDLE - height / 2f);

    private void BreakLines(string text, Font font, float maxWidth)
    {
        mLines.Clear();
        HasCutWords = false;
        Span<TextCell> cells = Cells;
        int start = 0, opportunity = 0, before = -1;
        float x = 0;
        for (int i = 0; i < cells.Length; i++)
        {
            ref TextCell cell = ref cells[i];
            if (cell.Kind == TextCellKind.Hidden)
            {
                cell.X = x;
                continue;
            }
            if (before >= start)
            {
                if (CanBreak(text, cells, before, i))
                    opportunity = i;
                x += GetKerning(text, font, cells[before], cell, before, i);
            }
            cell.X = x;
            if (cell.Kind == TextCellKind.LineEnd)
            {
                mLines.Add(new LayoutLine(start, i + 1));
                (start, opportunity, before, x) = (i + 1, i + 1, -1, 0);
                continue;
            }
            if (cell.Kind != TextCellKind.Box)
                cell.Advance = font.Advance(Font.GetCharacter(text, i), cell.Size, cell.Style);
            if (x + cell.Advance > maxWidth && before >= start && cell.Kind != TextCellKind.Space)
            {
                HasCutWords |= opportunity <= start;
                int end = opportunity > start ? opportunity : i;
                mLines.Add(new LayoutLine(start, end));
                (start, opportunity, before, x) = (end, end, -1, 0);
                i = end - 1;
                continue;
            }
            x += cell.Advance;
            before = i;
        }
        mLines.Add(new LayoutLine(start, cells.Length));
    }

    private static bool CanBreak(string text, Span<TextCell> cells, int before, int after)
    {
        if (cells[before].Kind == TextCellKind.Box || cells[after].Kind == TextCellKind.Box)
            return cells[after].Kind != TextCellKind.Space;
        return LineBreaks.CanBreak(text[before], text[after]);
    }

    private static float GetKerning(string text, Font font, in TextCell left, in TextCell right, int before, int after)
    {
        if (left.Kind != TextCellKind.Glyph || right.Kind != TextCellKind.Glyph || left.Size != right.Size)
            return 0;
        if (LineBreaks.IsEastAsian(text[before]) || LineBreaks.IsEastAsian(text[after]))
            return 0;
        return font.Kerning(text[before], text[after], left.Size);
    }

    private void Measure(in TextSettings settings, float scale)
    {
        float spacing = settings.LineSpacing > 0 ? settings.LineSpacing : 1;
        int size = Math.Max(1, (int)MathF.Round(settings.Size * scale));
        Width = Height = 0;
        Span<LayoutLine> lines = CollectionsMarshal.AsSpan(mLines);
        for (int i = 0; i < lines.Length; i++)
        {
            ref LayoutLine line = ref lines[i];
            MeasureLine(ref line, settings.Font, size);
            line.Advance = MathF.Round(line.Height * spacing);
            Width = Math.Max(Width, line.Width);
            Height += i == lines.Length - 1 ? line.Height : line.Advance;
        }
    }

    private void MeasureLine(ref LayoutLine line, Font font, int size)
    {
        ReadOnlySpan<TextCell> cells = Cells[line.Start..line.End];
        int largest = 0;
        foreach (ref readonly TextCell cell in cells)
        {
            if (cell.Kind is TextCellKind.Glyph or TextCellKind.Space)
                largest = Math.Max(largest, cell.Size);
            if (cell.Kind is TextCellKind.Glyph or TextCellKind.Box)
                line.Width = cell.X + cell.Advance;
        }
        if (largest == 0)
            largest = size;
        line.Ascent = font.Ascent(largest);
        float below = font.LineHeight(largest) - line.Ascent;
        foreach (ref readonly TextCell cell in cells)
        {
            if (cell.Kind != TextCellKind.Box)
                continue;
            float bottom = GetBoxBottom(font, size, cell.Size);
            line.Ascent = Math.Max(line.Ascent, bottom + cell.Size);
            below = Math.Max(below, -bottom);
        }
        line.Height = line.Ascent + below;
    }
}
