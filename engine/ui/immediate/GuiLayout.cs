namespace Engine;

/// <summary>
/// Determines the position of each control at the moment when the control is drawn, in pixels from the upper left
/// corner of the screen.
/// </summary>
internal sealed class GuiLayout
{
    private const float GAP = 4;

    private enum AreaKind { Group, Row, Column }

    private struct Area
    {
        public AreaKind Kind;
        public Rect Clip;
        /// <summary>The upper left corner of the current group.</summary>
        public Vector2 Origin;
        public float Left, Top, Width;
        /// <summary>The position of the next control.</summary>
        public Vector2 Next;
        /// <summary>The height of the highest control in a row.</summary>
        public float Height;
    }

    private readonly Stack<Area> mOuterAreas = [];
    private Area mArea;

    public bool IsRow => mArea.Kind == AreaKind.Row;
    /// <summary>The area in which controls are visible.</summary>
    public Rect Clip => mArea.Clip;

    /// <summary>Begins with the whole screen. Groups, rows and columns that weren't ended are forgotten.</summary>
    public void BeginFrame()
    {
        mOuterAreas.Clear();
        mArea = new Area { Clip = new(0, 0, Screen.Width, Screen.Height), Width = Screen.Width };
    }

    /// <summary>Converts a rectangle from the coordinates of the current group to those of the screen.</summary>
    public Rect ToScreen(Rect rect) => rect with { X = rect.X + mArea.Origin.X, Y = rect.Y + mArea.Origin.Y };

    public void BeginGroup(Rect area)
    {
        area = ToScreen(area);
        Rect clip = Intersect(area, mArea.Clip);
        mOuterAreas.Push(mArea);
        mArea = new Area { Clip = clip, Origin = new(area.X, area.Y), Left = area.X, Top = area.Y, Width = area.Width };
        mArea.Next = mArea.Origin;
    }

    /// <summary>Begins a row or a column at the position of the next control.</summary>
    public void BeginRowOrColumn(float width, bool isRow)
    {
        mOuterAreas.Push(mArea);
        mArea.Kind = isRow ? AreaKind.Row : AreaKind.Column;
        mArea.Left = mArea.Next.X;
        mArea.Top = mArea.Next.Y;
        mArea.Width = width;
        mArea.Height = 0;
    }

    public void End()
    {
        Area ended = mArea;
        mArea = mOuterAreas.Pop();
        if (ended.Kind == AreaKind.Group)
            return;
        // In the area around it, the whole row or column takes as much room as a single control of the same size.
        float height = ended.Kind == AreaKind.Row ? ended.Height : MathF.Max(0, ended.Next.Y - GAP - ended.Top);
        PlaceControl(height, ended.Width);
    }

    /// <summary>Returns the rectangle of the next control, and reserves the room for it.</summary>
    /// <param name="width">The width of the control; null for all the remaining width.</param>
    public Rect PlaceControl(float height, float? width = null)
    {
        float remainingWidth = MathF.Max(0, mArea.Left + mArea.Width - mArea.Next.X);
        var control = new Rect(mArea.Next.X, mArea.Next.Y, width ?? remainingWidth, height);
        mArea.Height = MathF.Max(mArea.Height, height);
        if (IsRow)
            mArea.Next.X += control.Width + GAP;
        else
            mArea.Next.Y += height + GAP;
        return control;
    }

    private static Rect Intersect(Rect a, Rect b)
    {
        float left = MathF.Max(a.XMin, b.XMin), top = MathF.Max(a.YMin, b.YMin);
        float right = MathF.Min(a.XMax, b.XMax), bottom = MathF.Min(a.YMax, b.YMax);
        return new(left, top, MathF.Max(0, right - left), MathF.Max(0, bottom - top));
    }
}
