/*
 * Collects the rectangles and strings of a frame and turns them into two batches of quads. AddBox
 * cuts and stores its quad at once, while AddText only queues a line, whose letters are laid out
 * in Paint. Paint draws both batches and empties the boxes and lines, so they must be added again
 * for the next frame. Places and clips count y downwards from the top of the screen.
 */
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The boxes and texts of one frame. They are cut to their groups here, so that two calls draw them all: first the
/// boxes, then the letters.
/// </summary>
internal sealed class GuiSheet
{
    private const int SIZE = 13;

    private readonly record struct Line(string Text, Rect Place, Color32 Color, Rect Clip);

    private readonly VertexBuilder mBoxes = new(), mLetters = new();
    private readonly DrawBuffer mBoxBuffer = new(), mLetterBuffer = new();
    private readonly List<Line> mLines = [];

    private static Font Font => Gui.Font == null ? Font.Default : Gui.Font;

    /// <summary>
    /// Sums the unrounded advances at the size and style that AddLetters uses, so the two must
    /// change together.
    /// </summary>
    public float WidthOf(ReadOnlySpan<char> text)
    {
        float width = 0;
        for (int i = 0; i < text.Length; i++)
            width += Font.Advance(Font.CharacterAt(text, i), SIZE, FontStyle.Normal);
        return width;
    }

    public void AddBox(Rect place, Color32 color, Rect clip) => Add(mBoxes, place, default, color, clip);

    /// <summary>Begins at the left of its place, in the middle of its height.</summary>
    public void AddText(string text, Rect place, Color32 color, Rect clip) => mLines.Add(new(text, place, color, clip));

    public void Paint()
    {
        if (mBoxes.Vertices.Count + mLines.Count == 0)
            return;
        // Held for the whole call, so that version, glyphs and texture belong to one font.
        Font font = Font;
        int version;
        // Letters store texture coordinates, so a version change during a pass makes earlier ones
        // stale. All are rebuilt until a pass leaves the version as it was.
        do
        {
            // New glyphs can move those before them.
            version = font.Version;
            mLetters.Clear();
            foreach (Line line in mLines)
                AddLetters(font, line);
        }
        while (version != font.Version);

        Painter.Begin(null);
        Draw(mBoxBuffer, mBoxes, Texture.White);
        Draw(mLetterBuffer, mLetters, font.Texture);
        Painter.End();
        mBoxes.Clear();
        mLines.Clear();
    }

    public void Free()
    {
        mBoxBuffer.Free();
        mLetterBuffer.Free();
        mBoxes.Clear();
        mLines.Clear();
    }

    private static void Draw(DrawBuffer buffer, VertexBuilder sheet, Texture texture)
    {
        buffer.Fill(CollectionsMarshal.AsSpan(sheet.Vertices), CollectionsMarshal.AsSpan(sheet.Indices));
        Painter.Draw(buffer, 0, sheet.Indices.Count, Matrix4x4.Identity, CanvasStage.DefaultMaterial, texture);
    }

    private void AddLetters(Font font, in Line line)
    {
        float x = MathF.Round(line.Place.X);
        // Rounding comes before the ascent is added: with Y 100, height 20 and line height 15,
        // 102.5 becomes 102.
        float baseline = MathF.Round(line.Place.Y + (line.Place.Height - font.LineHeight(SIZE)) / 2) + font.Ascent(SIZE);
        for (int i = 0; i < line.Text.Length; i++)
        {
            font.Glyph(line.Text, i, SIZE, FontStyle.Normal, out Glyph glyph);
            var place = new Rect(x + glyph.MinX, baseline - glyph.MaxY, glyph.MaxX - glyph.MinX, glyph.MaxY - glyph.MinY);
            Vector2 size = glyph.LowerRight - glyph.UpperLeft;
            Add(mLetters, place, new(glyph.UpperLeft.X, glyph.UpperLeft.Y, size.X, size.Y), line.Color, line.Clip);
            x += glyph.Advance;
        }
    }

    /// <summary>What is left of a rectangle, turned over: the picture counts from below.</summary>
    private static void Add(VertexBuilder sheet, Rect place, Rect coordinates, Color32 color, Rect clip)
    {
        float left = MathF.Max(place.XMin, clip.XMin), right = MathF.Min(place.XMax, clip.XMax);
        float top = MathF.Max(place.YMin, clip.YMin), bottom = MathF.Min(place.YMax, clip.YMax);
        // Also drops empty places, such as glyphs without an area, before the division by their
        // size.
        if (left >= right || top >= bottom)
            return;
        Vector2 scale = coordinates.Size / place.Size;
        // Starts at the bottom edge, with a negative height. If y 10 to 30 maps to 0.2 to 0.6 and
        // the clip ends at 25, it starts at 0.5 with height -0.3. A box has zero coordinates, so
        // its cut is zero too.
        var cut = new Rect(coordinates.X + (left - place.X) * scale.X, coordinates.Y + (bottom - place.Y) * scale.Y,
            (right - left) * scale.X, (top - bottom) * scale.Y);
        sheet.AddQuad(new(left, Screen.Height - bottom, right - left, bottom - top), cut, color);
    }
}
