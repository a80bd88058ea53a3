namespace Engine;

/// <summary>Draws the selection and the caret of a text field, behind its text.</summary>
internal sealed class CaretGraphic : Graphic
{
    /// <summary>The width of the caret in units of the interface, before it is rounded to whole pixels.</summary>
    private const float CARET_WIDTH = 1.5f;
    /// <summary>
    /// The minimum width of the selection on a line that is selected to its end, so that it is visible on empty lines.
    /// </summary>
    private const float MIN_SELECTION_WIDTH = 4;

    public Text? Text { get; set; }
    /// <summary>The selected characters: from Start up to, but not including, End.</summary>
    public int Start { get; set; }
    public int End { get; set; }
    /// <summary>The index of the character before which the caret is.</summary>
    public int Caret { get; set; }
    public bool ShowsCaret { get; set; }
    public Color SelectionColor { get; set; }
    /// <summary>The distance by which the text is scrolled.</summary>
    public Vector2 Scroll { get; set; }

    protected override void OnFillMesh(VertexBuilder builder)
    {
        if (Text == null)
            return;
        TextGenerator generator = Text!.Generator;
        bool isLaidOut = generator.Carets.Count > Math.Max(End, Caret);
        if (!isLaidOut)
            return;
        for (int i = 0; i < generator.Lines.Count; i++)
            AddSelection(builder, generator, i);
        if (!ShowsCaret)
            return;
        Canvas? canvas = Canvas;
        float scale = canvas is null ? 1 : canvas.ScaleFactor;
        Vector2 position = generator.Carets[Caret] + Scroll;
        float height = FindLine(generator, Caret).Height;
        // The caret is a whole number of pixels wide, so that it always looks the same.
        float width = Math.Max(1, MathF.Round(CARET_WIDTH * scale)) / scale;
        AddRectangle(builder, position.X, position.X + width, position.Y, height, Color);
    }

    internal override PixelSnap GetPixelSnap(float scale, out Vector2 origin)
    {
        origin = default;
        return PixelSnap.Corners;
    }

    /// <summary>Returns the line that contains a caret position.</summary>
    internal static TextLine FindLine(TextGenerator generator, int index)
    {
        TextLine found = generator.Lines[0];
        foreach (TextLine line in generator.Lines)
            if (line.Start <= index)
                found = line;
        return found;
    }

    /// <summary>Adds the selected part of one line.</summary>
    private void AddSelection(VertexBuilder builder, TextGenerator generator, int lineIndex)
    {
        TextLine line = generator.Lines[lineIndex];
        bool isLastLine = lineIndex + 1 >= generator.Lines.Count;
        int nextStart = isLastLine ? generator.Carets.Count : generator.Lines[lineIndex + 1].Start;
        int from = Math.Max(Start, line.Start), to = Math.Min(End, nextStart);
        if (from >= to)
            return;
        float left = generator.Carets[from].X;
        // Carets has no position for the end of this line: the entry at that index is the start of the next line.
        float lineEnd = generator.Carets[line.Start].X + line.Width;
        float right = to == nextStart ? Math.Max(left + MIN_SELECTION_WIDTH, lineEnd) : generator.Carets[to].X;
        AddRectangle(builder, left + Scroll.X, right + Scroll.X, line.Top + Scroll.Y, line.Height, SelectionColor);
    }

    /// <summary>Adds a rectangle. The parts of it that are outside the text field are cut off.</summary>
    private void AddRectangle(VertexBuilder builder, float left, float right, float top, float height, Color color)
    {
        Rect rect = Rect.Rect;
        // At the sides, leave room for a caret before the first or after the last letter.
        left = Math.Max(left, rect.XMin - 1);
        right = Math.Min(right, rect.XMax + 2);
        float bottom = Math.Max(top - height, rect.YMin);
        top = Math.Min(top, rect.YMax);
        if (right > left && top > bottom)
            builder.AddQuad(new Rect(left, bottom, right - left, top - bottom), default, color);
    }
}
