namespace Engine;

/// <summary>Draws the selection and the caret of a text field, behind its text.</summary>
internal sealed class CaretGraphic : Graphic
{
    public Text? Text { get; set; }
    public int Start { get; set; }
    public int End { get; set; }
    public int Caret { get; set; }
    public bool ShowsCaret { get; set; }
    public Color SelectionColor { get; set; }
    public Vector2 Scroll { get; set; }

    protected override void OnFillMesh(VertexBuilder builder)
    {
        if (Text == null)
            return;
        TextGenerator generator = Text!.Generator;
        if (generator.Carets.Count <= Math.Max(End, Caret))
            return;
        for (int i = 0; i < generator.Lines.Count; i++)
            AddSelection(builder, generator, i);
        if (!ShowsCaret)
            return;
        float scale = Canvas is { } canvas ? canvas.ScaleFactor : 1;
        Vector2 place = generator.Carets[Caret] + Scroll;
        float height = FindLine(generator, Caret).Height;
        AddRectangle(builder, place.X, place.X + Math.Max(1, MathF.Round(1.5f * scale)) / scale, place.Y, height, Color);
    }

    internal override PixelSnap GetPixelSnap(float scale, out Vector2 origin)
    {
        origin = default;
        return PixelSnap.Corners;
    }

    internal static TextLine FindLine(TextGenerator generator, int index)
    {
        TextLine found = generator.Lines[0];
        foreach (TextLine line in generator.Lines)
            if (line.Start <= index)
                found = line;
        return found;
    }

    private void AddSelection(VertexBuilder builder, TextGenerator generator, int index)
    {
        TextLine line = generator.Lines[index];
        int next = index + 1 < generator.Lines.Count ? generator.Lines[index + 1].Start : generator.Carets.Count;
        int from = Math.Max(Start, line.Start), to = Math.Min(End, next);
        if (from >= to)
            return;
        float left = generator.Carets[from].X;
        // Carets has no position for the end of this line: the entry at that index is the start of the next line.
        float lineEnd = generator.Carets[line.Start].X + line.Width;
        float right = to == next ? Math.Max(left + 4, lineEnd) : generator.Carets[to].X;
        AddRectangle(builder, left + Scroll.X, right + Scroll.X, line.Top + Scroll.Y, line.Height, SelectionColor);
    }

    /// <summary>Adds a rectangle. The parts of it that are outside the text field are cut off.</summary>
    private void AddRectangle(VertexBuilder builder, float left, float right, float top, float height, Color color)
    {
        Rect rect = Rect.Rect;
        left = Math.Max(left, rect.XMin - 1);
        right = Math.Min(right, rect.XMax + 2);
        float bottom = Math.Max(top - height, rect.YMin);
        top = Math.Min(top, rect.YMax);
        if (right > left && top > bottom)
            builder.AddQuad(new Rect(left, bottom, right - left, top - bottom), default, color);
    }
}
