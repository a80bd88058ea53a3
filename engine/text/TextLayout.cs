using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A line of cells. Lengths in pixels.</summary>
internal record struct LayoutLine(int Start, int End)
{
    /// <summary>Without the spaces at its end.</summary>
    public float Width;
    public float Ascent;
    /// <summary>Of the line itself, and to the next one.</summary>
    public float Height, Advance;
}

/// <summary>
/// Breaks a text into lines, in whole pixels. One serves all texts, for its results are used at once and on the main
/// thread only.
/// </summary>
internal sealed class TextLayout
{
    /// <summary>Forgives the rounding of a width that was measured before and comes back as a limit.</summary>
    private const float TOLERANCE = 0.5f;
    /// <summary>
    /// Middle of the capital letters above the baseline, as a part of the ascent: where boxes have theirs.
    /// </summary>
    private const float MIDDLE = 0.38f;

    private readonly TextMarkup mMarkup = new();
    private readonly List<TextCell> mCells = [];
    private readonly List<LayoutLine> mLines = [];

    public static TextLayout Shared { get; } = new();

    public Span<TextCell> Cells => CollectionsMarshal.AsSpan(mCells);
    public ReadOnlySpan<LayoutLine> Lines => CollectionsMarshal.AsSpan(mLines);
    public float Width { get; private set; }
    public float Height { get; private set; }
    /// <summary>A word had to be cut because it is wider than a whole line.</summary>
    public bool CutsWords { get; private set; }

    /// <param name="maxWidth">In pixels; 0 for no limit.</param>
    public void Run(string text, in TextSettings settings, float scale, float maxWidth)
    {
        CollectionsMarshal.SetCount(mCells, text.Length);
        mMarkup.Read(text, settings, scale, Cells);
        Break(text, settings.Font, maxWidth > 0 ? maxWidth + TOLERANCE : float.PositiveInfinity);
        Measure(settings, scale);
    }

    /// <summary>How far a box's lower edge lies over the baseline.</summary>
    public static float BoxBottom(Font font, int lineSize, int height) =>
        MathF.Round(font.Ascent(lineSize) * MIDDLE - height / 2f);

    private void Break(string text, Font font, float maxWidth)
    {
        mLines.Clear();
        CutsWords = false;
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
                if (IsBreak(text, cells, before, i))
                    opportunity = i;
                x += KerningOf(text, font, cells[before], cell, before, i);
            }
            cell.X = x;
            if (cell.Kind == TextCellKind.LineEnd)
            {
                mLines.Add(new LayoutLine(start, i + 1));
                (start, opportunity, before, x) = (i + 1, i + 1, -1, 0);
                continue;
            }
            if (cell.Kind != TextCellKind.Box)
                cell.Advance = font.Advance(Font.CharacterAt(text, i), cell.Size, cell.Style);
            if (x + cell.Advance > maxWidth && before >= start && cell.Kind != TextCellKind.Space)
            {
                CutsWords |= opportunity <= start;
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

    private static bool IsBreak(string text, Span<TextCell> cells, int before, int after)
    {
        if (cells[before].Kind == TextCellKind.Box || cells[after].Kind == TextCellKind.Box)
            return cells[after].Kind != TextCellKind.Space;
        return LineBreaks.IsAllowed(text[before], text[after]);
    }

    private static float KerningOf(string text, Font font, in TextCell left, in TextCell right, int before, int after)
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
            float bottom = BoxBottom(font, size, cell.Size);
            line.Ascent = Math.Max(line.Ascent, bottom + cell.Size);
            below = Math.Max(below, -bottom);
        }
        line.Height = line.Ascent + below;
    }
}
