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
    public bool Populate(string text, in TextSettings settings)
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
        TextLayout.Shared.LayOut(text, settings, scale, 0);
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
        int low = Math.Clamp(settings.MinSize, 1, settings.Size), high = settings.Size;
        while (high - low > 1)
        {
            int middle = (low + high) / 2;
            if (Fits(text, settings, scale, middle))
                low = middle;
            else
                high = middle;
        }
        return (float)low / settings.Size;
    }

    private static bool Fits(string text, in TextSettings settings, float scale, int size)
    {
        TextLayout layout = TextLayout.Shared;
        float maxWidth = settings.Extents.X * scale;
        layout.LayOut(text, settings, scale * size / settings.Size, settings.Wrap ? maxWidth : 0);
        return !layout.HasCutWords && layout.Width <= maxWidth + 0.5f
            && layout.Height <= settings.Extents.Y * scale + 0.5f;
    }

    /// <summary>Determines which lines are visible, and the position at which the first one begins.</summary>
    private void FindVisibleLines(TextLayout layout, in TextSettings settings, float scale)
    {
        Vector2 extents = settings.Extents * scale;
        float height = 0, shown = 0;
        int lines = 0;
        foreach (ref readonly LayoutLine line in layout.Lines)
        {
            // The first line is always visible. Otherwise a text whose rectangle is slightly too low would disappear.
            if (!settings.Overflow && lines > 0 && extents.Y > 0 && height + line.Height > extents.Y + 0.5f)
                break;
            shown = height + line.Height;
            height += line.Advance;
            lines++;
        }
        mOrigin = new Vector2(-settings.Pivot.X * extents.X, (1 - settings.Pivot.Y) * extents.Y
            - (extents.Y - shown) * (1 - settings.Align.GetAnchor().Y));
        PixelOrigin = mOrigin / scale;
        CollectionsMarshal.SetCount(Lines, lines);
        VisibleCharacters = layout.Lines[lines - 1].End;
    }

    private void FillVertices(string text, TextLayout layout, in TextSettings settings, float scale)
    {
        CollectionsMarshal.SetCount(Vertices, (text.Length + 1) * 4);
        CollectionsMarshal.SetCount(Carets, text.Length + 1);
        Span<UIVertex> vertices = CollectionsMarshal.AsSpan(Vertices);
        Span<Vector2> carets = CollectionsMarshal.AsSpan(Carets);
        Span<TextLine> shown = CollectionsMarshal.AsSpan(Lines);
        int size = Math.Max(1, (int)MathF.Round(FittedSize * scale));
        float toUnits = 1 / scale, top = mOrigin.Y, lineX = 0;
        Vector2 pen = default;
        for (int l = 0; l < layout.Lines.Length; l++)
        {
            LayoutLine line = layout.Lines[l];
            lineX = mOrigin.X + MathF.Round((settings.Extents.X * scale - line.Width) * settings.Align.GetAnchor().X);
            if (l < shown.Length)
                shown[l] = new TextLine(line.Start, top * toUnits, line.Height * toUnits, line.Width * toUnits);
            for (int i = line.Start; i < line.End; i++)
            {
                ref TextCell cell = ref layout.Cells[i];
                carets[i] = new Vector2(lineX + cell.X, top) * toUnits;
                if (l < shown.Length)
                    pen = new Vector2(lineX + cell.X, top - line.Ascent);
                Span<UIVertex> corners = vertices.Slice(i * 4, 4);
                if (l >= shown.Length)
                    CollapseCorners(corners, pen * toUnits, cell.Color);
                else if (cell.Kind == TextCellKind.Glyph)
                    PlaceGlyph(corners, text, i, cell, settings.Font, pen, toUnits);
                else if (cell.Kind == TextCellKind.Box)
                    PlaceBox(corners, cell, settings.Font, size, pen, toUnits);
                else
                    CollapseCorners(corners, pen * toUnits, cell.Color);
            }
            if (l < layout.Lines.Length - 1)
                top -= line.Advance;
        }
        LayoutLine last = layout.Lines[^1];
        float end = last.End > last.Start ? layout.Cells[last.End - 1].X + layout.Cells[last.End - 1].Advance : 0;
        carets[^1] = new Vector2(lineX + end, top) * toUnits;
        CollapseCorners(vertices[^4..], pen * toUnits, settings.Color);
    }

    private static void PlaceGlyph(Span<UIVertex> corners, string text, int index, in TextCell cell, Font font,
        Vector2 pen, float toUnits)
    {
        font.Glyph(text, index, cell.Size, cell.Style, out Glyph glyph);
        Vector2 lower = pen + new Vector2(glyph.MinX, glyph.MinY), upper = pen + new Vector2(glyph.MaxX, glyph.MaxY);
        SetCorners(corners, lower * toUnits, upper * toUnits, cell.Color);
        corners[0].Coordinates = glyph.UpperLeft;
        corners[1].Coordinates = glyph.UpperRight;
        corners[2].Coordinates = glyph.LowerRight;
        corners[3].Coordinates = glyph.LowerLeft;
    }

    private static void PlaceBox(Span<UIVertex> corners, in TextCell cell, Font font, int lineSize, Vector2 pen,
        float toUnits)
    {
        Vector2 lower = pen + new Vector2(0, TextLayout.GetBoxBottom(font, lineSize, cell.Size));
        SetCorners(corners, lower * toUnits, (lower + new Vector2(cell.Advance, cell.Size)) * toUnits, cell.Color);
    }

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
