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
    public const float TOLERANCE = 0.5f;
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
        MathF.Round(font.GetAscent(lineSize) * CAPITAL_MIDDLE - height / 2f);

    /// <summary>Sets the position of each character, and begins a new line where the text becomes too wide.</summary>
    private void BreakLines(string text, Font font, float maxWidth)
    {
        mLines.Clear();
        HasCutWords = false;
        Span<TextCell> cells = Cells;
        // The last position at which the current line may end, and the last visible character in it (-1 if there is none).
        int lineStart = 0, lastBreak = 0, previous = -1;
        float x = 0;
        for (int i = 0; i < cells.Length; i++)
        {
            ref TextCell cell = ref cells[i];
            if (cell.Kind == TextCellKind.Hidden)
            {
                cell.X = x;
                continue;
            }
            if (previous >= 0)
            {
                if (CanBreak(text, cells, previous, i))
                    lastBreak = i;
                x += GetKerning(text, font, cells[previous], cell, previous, i);
            }
            cell.X = x;
            if (cell.Kind == TextCellKind.LineEnd)
            {
                EndLine(i + 1);
                continue;
            }

            if (cell.Kind != TextCellKind.Box)
                cell.Advance = font.GetAdvance(Font.GetCharacter(text, i), cell.Size, cell.Style);
            bool isTooWide = x + cell.Advance > maxWidth && cell.Kind != TextCellKind.Space;
            if (isTooWide && previous >= 0)
            {
                bool mustCutWord = lastBreak <= lineStart;
                if (mustCutWord)
                    HasCutWords = true;
                EndLine(mustCutWord ? i : lastBreak);
                // Continue with the first character of the new line, which may be one that was already measured.
                i = lineStart - 1;
                continue;
            }
            x += cell.Advance;
            previous = i;
        }
        mLines.Add(new LayoutLine(lineStart, cells.Length));

        void EndLine(int end)
        {
            mLines.Add(new LayoutLine(lineStart, end));
            lineStart = end;
            lastBreak = end;
            previous = -1;
            x = 0;
        }
    }

    private static bool CanBreak(string text, Span<TextCell> cells, int before, int after)
    {
        // A line may end before and after an icon, but no line begins with a space.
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
        return font.GetKerning(text[before], text[after], left.Size);
    }

    private void Measure(in TextSettings settings, float scale)
    {
        float spacing = settings.LineSpacing > 0 ? settings.LineSpacing : 1;
        int size = Math.Max(1, (int)MathF.Round(settings.Size * scale));
        Width = 0;
        Height = 0;
        Span<LayoutLine> lines = CollectionsMarshal.AsSpan(mLines);
        for (int i = 0; i < lines.Length; i++)
        {
            ref LayoutLine line = ref lines[i];
            MeasureLine(ref line, settings.Font, size);
            line.Advance = MathF.Round(line.Height * spacing);
            Width = Math.Max(Width, line.Width);
            bool isLast = i == lines.Length - 1;
            Height += isLast ? line.Height : line.Advance;
        }
    }

    /// <summary>Measures the width and the height of a line.</summary>
    /// <param name="size">The font size of a line without characters.</param>
    private void MeasureLine(ref LayoutLine line, Font font, int size)
    {
        ReadOnlySpan<TextCell> cells = Cells[line.Start..line.End];
        int largestSize = 0;
        foreach (ref readonly TextCell cell in cells)
        {
            if (cell.Kind is TextCellKind.Glyph or TextCellKind.Space)
                largestSize = Math.Max(largestSize, cell.Size);
            if (cell.Kind is TextCellKind.Glyph or TextCellKind.Box)
                line.Width = cell.X + cell.Advance;
        }
        if (largestSize == 0)
            largestSize = size;
        line.Ascent = font.GetAscent(largestSize);
        float below = font.GetLineHeight(largestSize) - line.Ascent;
        // Icons can extend above and below the characters.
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
