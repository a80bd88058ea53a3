using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Lays out text. Creates four vertices for each character of the string, in the order upper left, upper right, lower
/// right, lower left. Characters of tags have vertices without an area, so the vertices of character i always begin at
/// index i × 4. The last four vertices mark the end of the text and are never drawn.
/// </summary>
public sealed class TextGenerator
{
    private string? mText;
    private TextSettings mSettings;
    private int mFontVersion;
    private Vector2 mOrigin;

    public List<UIVertex> Vertices { get; } = [];
    /// <summary>The visible lines.</summary>
    public List<TextLine> Lines { get; } = [];
    /// <summary>
    /// The positions of the caret before each character and after the last one. The caret begins there and extends
    /// downwards.
    /// </summary>
    public List<Vector2> Carets { get; } = [];

    /// <summary>The number of characters up to the end of the last visible line.</summary>
    public int VisibleCharacters { get; private set; }

    /// <summary>The font size after the text was shrunk to fit; see <see cref="TextSettings.BestFit"/>.</summary>
    public int FittedSize { get; private set; }

    /// <summary>
    /// The point from which each glyph is a whole number of pixels away. If this point is drawn exactly at a pixel, all
    /// glyphs are, and the text is sharp.
    /// </summary>
    internal Vector2 PixelOrigin { get; private set; }

    /// <summary>Lays out a text. Returns false if neither the text nor its settings have changed.</summary>
    public bool Update(string text, in TextSettings settings)
    {
        if (text == mText && settings == mSettings && settings.Font.Version == mFontVersion)
            return false;
        mText = text;
        mSettings = settings;

        float scale = GetScale(settings);
        float fit = FindFittingScale(text, settings, scale);
        FittedSize = Math.Max(1, (int)MathF.Round(settings.Size * fit));
        TextLayout layout = TextLayout.Shared;
        layout.LayOut(text, settings, scale * fit, settings.Wrap ? settings.Extents.X * scale : 0);
        FindVisibleLines(layout, settings, scale);
        do
        {
            // Drawing a new glyph can change the texture coordinates of all others. In that case fill all vertices
            // again.
            mFontVersion = settings.Font.Version;
            FillVertices(text, layout, settings, scale);
        }
        while (mFontVersion != settings.Font.Version);
        return true;
    }

    /// <summary>Returns the width that a text needs if its lines aren't wrapped.</summary>
    public float MeasureWidth(string text, in TextSettings settings)
    {
        float scale = GetScale(settings);
        TextLayout.Shared.LayOut(text, settings, scale, maxWidth: 0);
        return TextLayout.Shared.Width / scale;
    }

    /// <summary>
    /// Returns the height that a text needs if its lines are wrapped at the width of
    /// <see cref="TextSettings.Extents"/>.
    /// </summary>
    public float MeasureHeight(string text, in TextSettings settings)
    {
        float scale = GetScale(settings);
        TextLayout.Shared.LayOut(text, settings, scale, settings.Wrap ? settings.Extents.X * scale : 0);
        return TextLayout.Shared.Height / scale;
    }

    private static float GetScale(in TextSettings settings) => settings.Scale > 0 ? settings.Scale : 1;

    /// <summary>
    /// Returns the factor by which the text must shrink to fit into <see cref="TextSettings.Extents"/>. Finds it with a
    /// binary search.
    /// </summary>
    private static float FindFittingScale(string text, in TextSettings settings, float scale)
    {
        if (!settings.BestFit || Fits(text, settings, scale, settings.Size))
            return 1;
        // The lower size fits, or is the smallest one that is allowed. The higher size doesn't fit.
        int low = Math.Clamp(settings.MinSize, 1, settings.Size), high = settings.Size;
        while (high - low > 1)
        {
            int middle = (low + high) / 2;
            bool fits = Fits(text, settings, scale, middle);
            if (fits)
                low = middle;
            else
                high = middle;
        }
        return (float)low / settings.Size;
    }

    private static bool Fits(string text, in TextSettings settings, float scale, int size)
    {
        TextLayout layout = TextLayout.Shared;
        float maxWidth = settings.Extents.X * scale, maxHeight = settings.Extents.Y * scale;
        layout.LayOut(text, settings, scale * size / settings.Size, settings.Wrap ? maxWidth : 0);
        return !layout.HasCutWords
            && layout.Width <= maxWidth + TextLayout.TOLERANCE && layout.Height <= maxHeight + TextLayout.TOLERANCE;
    }

    /// <summary>Determines which lines are visible, and the position at which the first one begins.</summary>
    private void FindVisibleLines(TextLayout layout, in TextSettings settings, float scale)
    {
        Vector2 extents = settings.Extents * scale;
        bool hasMaxHeight = !settings.Overflow && extents.Y > 0;
        float lineTop = 0, visibleHeight = 0;
        int visibleCount = 0;
        foreach (ref readonly LayoutLine line in layout.Lines)
        {
            // The first line is always visible. Otherwise a text whose rectangle is slightly too low would disappear.
            bool fits = lineTop + line.Height <= extents.Y + TextLayout.TOLERANCE;
            if (hasMaxHeight && visibleCount > 0 && !fits)
                break;
            visibleHeight = lineTop + line.Height;
            lineTop += line.Advance;
            visibleCount++;
        }

        float spaceAbove = (extents.Y - visibleHeight) * (1 - settings.Align.GetAnchor().Y);
        mOrigin = new Vector2(-settings.Pivot.X * extents.X, (1 - settings.Pivot.Y) * extents.Y - spaceAbove);
        PixelOrigin = mOrigin / scale;
        CollectionsMarshal.SetCount(Lines, visibleCount);
        VisibleCharacters = layout.Lines[visibleCount - 1].End;
    }

    /// <summary>
    /// Fills the vertices, the carets and the visible lines. The layout's lengths are in pixels, and the results are in
    /// units of the interface.
    /// </summary>
    private void FillVertices(string text, TextLayout layout, in TextSettings settings, float scale)
    {
        CollectionsMarshal.SetCount(Vertices, (text.Length + 1) * 4);
        CollectionsMarshal.SetCount(Carets, text.Length + 1);
        Span<UIVertex> vertices = CollectionsMarshal.AsSpan(Vertices);
        Span<Vector2> carets = CollectionsMarshal.AsSpan(Carets);
        Span<TextLine> visibleLines = CollectionsMarshal.AsSpan(Lines);
        int size = Math.Max(1, (int)MathF.Round(FittedSize * scale));
        float toUnits = 1 / scale, top = mOrigin.Y, lineX = 0;
        // The start of the current character on the baseline. Characters of hidden lines stay where the visible ones end.
        Vector2 pen = default;
        for (int l = 0; l < layout.Lines.Length; l++)
        {
            LayoutLine line = layout.Lines[l];
            bool isVisible = l < visibleLines.Length;
            lineX = mOrigin.X + MathF.Round((settings.Extents.X * scale - line.Width) * settings.Align.GetAnchor().X);
            if (isVisible)
                visibleLines[l] = new TextLine(line.Start, top * toUnits, line.Height * toUnits, line.Width * toUnits);
            for (int i = line.Start; i < line.End; i++)
            {
                ref TextCell cell = ref layout.Cells[i];
                carets[i] = new Vector2(lineX + cell.X, top) * toUnits;
                if (isVisible)
                    pen = new Vector2(lineX + cell.X, top - line.Ascent);
                Span<UIVertex> corners = vertices.Slice(i * 4, 4);
                if (isVisible && cell.Kind == TextCellKind.Glyph)
                    PlaceGlyph(corners, text, i, cell, settings.Font, pen, toUnits);
                else if (isVisible && cell.Kind == TextCellKind.Box)
                    PlaceBox(corners, cell, settings.Font, size, pen, toUnits);
                else
                    CollapseCorners(corners, pen * toUnits, cell.Color);
            }
            bool isLastLine = l == layout.Lines.Length - 1;
            if (!isLastLine)
                top -= line.Advance;
        }

        // Add the caret and the vertices after the last character.
        LayoutLine lastLine = layout.Lines[^1];
        float endX = 0;
        if (lastLine.End > lastLine.Start)
        {
            ref TextCell lastCell = ref layout.Cells[lastLine.End - 1];
            endX = lastCell.X + lastCell.Advance;
        }
        carets[^1] = new Vector2(lineX + endX, top) * toUnits;
        CollapseCorners(vertices[^4..], pen * toUnits, settings.Color);
    }

    private static void PlaceGlyph(Span<UIVertex> corners, string text, int index, in TextCell cell, Font font,
        Vector2 pen, float toUnits)
    {
        font.GetGlyph(text, index, cell.Size, cell.Style, out Glyph glyph);
        Vector2 lower = pen + new Vector2(glyph.MinX, glyph.MinY), upper = pen + new Vector2(glyph.MaxX, glyph.MaxY);
        SetCorners(corners, lower * toUnits, upper * toUnits, cell.Color);
        corners[0].Coordinates = glyph.UpperLeft;
        corners[1].Coordinates = glyph.UpperRight;
        corners[2].Coordinates = glyph.LowerRight;
        corners[3].Coordinates = glyph.LowerLeft;
    }

    /// <summary>Sets the corners of the empty box that a "quad" tag leaves for an icon.</summary>
    private static void PlaceBox(Span<UIVertex> corners, in TextCell cell, Font font, int lineSize, Vector2 pen,
        float toUnits)
    {
        Vector2 lower = pen + new Vector2(0, TextLayout.GetBoxBottom(font, lineSize, cell.Size));
        SetCorners(corners, lower * toUnits, (lower + new Vector2(cell.Advance, cell.Size)) * toUnits, cell.Color);
    }

    /// <summary>Sets all corners to the same point, so that nothing is drawn.</summary>
    private static void CollapseCorners(Span<UIVertex> corners, Vector2 point, Color32 color) =>
        SetCorners(corners, point, point, color);

    private static void SetCorners(Span<UIVertex> corners, Vector2 lower, Vector2 upper, Color32 color)
    {
        var vertex = new UIVertex { Color = color, Normal = -Vector3.UnitZ, Tangent = new Vector4(1, 0, 0, -1) };
        corners.Fill(vertex);
        corners[0].Position = new Vector3(lower.X, upper.Y, 0);
        corners[1].Position = new Vector3(upper, 0);
        corners[2].Position = new Vector3(upper.X, lower.Y, 0);
        corners[3].Position = new Vector3(lower, 0);
    }
}
