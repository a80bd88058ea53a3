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
    public void Begin()
    {
        mOuterAreas.Clear();
        mArea = new Area { Clip = new(0, 0, Screen.Width, Screen.Height), Width = Screen.Width };
    }

    public Rect ToScreen(Rect place) => place with { X = place.X + mArea.Origin.X, Y = place.Y + mArea.Origin.Y };

    public void BeginGroup(Rect area)
    {
        area = ToScreen(area);
        Rect clip = Intersect(area, mArea.Clip);
        mOuterAreas.Push(mArea);
        mArea = new Area { Clip = clip, Origin = new(area.X, area.Y), Left = area.X, Top = area.Y, Width = area.Width };
        mArea.Next = mArea.Origin;
    }

    public void Begin(float width, bool isRow)
    {
        mOuterAreas.Push(mArea);
        mArea.Kind = isRow ? AreaKind.Row : AreaKind.Column;
        (mArea.Left, mArea.Top, mArea.Width, mArea.Height) = (mArea.Next.X, mArea.Next.Y, width, 0);
    }

    public void End()
    {
        Area ended = mArea;
        mArea = mOuterAreas.Pop();
        if (ended.Kind == AreaKind.Group)
            return;
        float height = ended.Kind == AreaKind.Row ? ended.Height : MathF.Max(0, ended.Next.Y - GAP - ended.Top);
        PlaceControl(height, ended.Width);
    }

    /// <param name="width">The width of the control; null for all the remaining width.</param>
    public Rect PlaceControl(float height, float? width = null)
    {
        float room = MathF.Max(0, mArea.Left + mArea.Width - mArea.Next.X);
        var place = new Rect(mArea.Next.X, mArea.Next.Y, width ?? room, height);
        mArea.Height = MathF.Max(mArea.Height, height);
        if (IsRow)
            mArea.Next.X += place.Width + GAP;
        else
            mArea.Next.Y += height + GAP;
        return place;
    }

    private static Rect Intersect(Rect a, Rect b)
    {
        float left = MathF.Max(a.XMin, b.XMin), top = MathF.Max(a.YMin, b.YMin);
        float right = MathF.Min(a.XMax, b.XMax), bottom = MathF.Min(a.YMax, b.YMax);
        return new(left, top, MathF.Max(0, right - left), MathF.Max(0, bottom - top));
    }
}
