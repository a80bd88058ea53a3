using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Collects the boxes and texts of all controls in one frame. Cuts them off at the edges of their groups when they are
/// added, so that two draw calls are enough: one for all boxes and one for all letters.
/// </summary>
internal sealed class GuiMesh
{
    private const int FONT_SIZE = 13;

    private readonly record struct Line(string Text, Rect Area, Color32 Color, Rect Clip);

    private readonly VertexBuilder mBoxes = new(), mLetters = new();
    private readonly DrawBuffer mBoxBuffer = new(), mLetterBuffer = new();
    private readonly List<Line> mLines = [];

    private static Font Font => Gui.Font == null ? Font.Default : Gui.Font;

    public float MeasureWidth(ReadOnlySpan<char> text)
    {
        float width = 0;
        for (int i = 0; i < text.Length; i++)
            width += Font.GetAdvance(Font.GetCharacter(text, i), FONT_SIZE, FontStyle.Normal);
        return width;
    }

    public void AddBox(Rect area, Color32 color, Rect clip) => AddClipped(mBoxes, area, default, color, clip);

    /// <summary>Adds a text at the left edge of a rectangle, in the middle of its height.</summary>
    public void AddText(string text, Rect area, Color32 color, Rect clip) => mLines.Add(new(text, area, color, clip));

    public void Paint()
    {
        if (mBoxes.Vertices.Count + mLines.Count == 0)
            return;
        Font font = Font;
        int version;
        do
        {
            // Drawing a new glyph can move all other glyphs in the font's texture. In that case all letters are added
            // again.
            version = font.Version;
            mLetters.Clear();
            foreach (Line line in mLines)
                AddLetters(font, line);
        }
        while (version != font.Version);

        Painter.Begin(target: null);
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

    private static void Draw(DrawBuffer buffer, VertexBuilder mesh, Texture texture)
    {
        buffer.Fill(CollectionsMarshal.AsSpan(mesh.Vertices), CollectionsMarshal.AsSpan(mesh.Indices));
        Painter.Draw(buffer, 0, mesh.Indices.Count, Matrix4x4.Identity, CanvasSystem.DefaultMaterial, texture);
    }

    private void AddLetters(Font font, in Line line)
    {
        float x = MathF.Round(line.Area.X);
        float top = MathF.Round(line.Area.Y + (line.Area.Height - font.GetLineHeight(FONT_SIZE)) / 2);
        float baseline = top + font.GetAscent(FONT_SIZE);
        for (int i = 0; i < line.Text.Length; i++)
        {
            font.GetGlyph(line.Text, i, FONT_SIZE, FontStyle.Normal, out Glyph glyph);
            var area = new Rect(x + glyph.MinX, baseline - glyph.MaxY, glyph.MaxX - glyph.MinX, glyph.MaxY - glyph.MinY);
            Vector2 size = glyph.LowerRight - glyph.UpperLeft;
            var coordinates = new Rect(glyph.UpperLeft.X, glyph.UpperLeft.Y, size.X, size.Y);
            AddClipped(mLetters, area, coordinates, line.Color, line.Clip);
            x += glyph.Advance;
        }
    }

    /// <summary>
    /// Adds the visible part of a rectangle to a mesh. Converts it from coordinates that begin at the top of the screen
    /// to those of the mesh, which begin at the bottom.
    /// </summary>
    private static void AddClipped(VertexBuilder mesh, Rect area, Rect coordinates, Color32 color, Rect clip)
    {
        float left = MathF.Max(area.XMin, clip.XMin), right = MathF.Min(area.XMax, clip.XMax);
        float top = MathF.Max(area.YMin, clip.YMin), bottom = MathF.Min(area.YMax, clip.YMax);
        if (left >= right || top >= bottom)
            return;
        Vector2 scale = coordinates.Size / area.Size;
        // A rectangle of the mesh begins at its lower edge and goes up. So its texture coordinates must also begin at the
        // bottom, and their height is negative.
        var visibleCoordinates = new Rect(
            coordinates.X + (left - area.X) * scale.X, coordinates.Y + (bottom - area.Y) * scale.Y,
            (right - left) * scale.X, (top - bottom) * scale.Y);
        mesh.AddQuad(new(left, Screen.Height - bottom, right - left, bottom - top), visibleCoordinates, color);
    }
}
