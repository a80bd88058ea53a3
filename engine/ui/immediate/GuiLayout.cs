namespace Engine;

/// <summary>Gives each control its place as it comes, in pixels from the upper left of the screen.</summary>
internal sealed class GuiLayout
{
    private const float GAP = 4;

    private enum AreaKind { Group, Row, Column }

    private struct Area
    {
        public AreaKind Kind;
        public Rect Clip;
        /// <summary>Where the group around it begins.</summary>
        public Vector2 Origin;
        public float Left, Top, Width;
        /// <summary>Where the next control goes.</summary>
        public Vector2 Next;
        /// <summary>Of a row's highest control.</summary>
        public float Height;
    }

    private readonly Stack<Area> mOuter = [];
    private Area mArea;

    public bool IsRow => mArea.Kind == AreaKind.Row;
    /// <summary>What can be seen of the controls.</summary>
    public Rect Clip => mArea.Clip;

    /// <summary>With all of the screen, whatever was left open.</summary>
    public void Begin()
    {
        mOuter.Clear();
        mArea = new Area { Clip = new(0, 0, Screen.Width, Screen.Height), Width = Screen.Width };
    }

    public Rect InGroup(Rect place) => place with { X = place.X + mArea.Origin.X, Y = place.Y + mArea.Origin.Y };

    public void BeginGroup(Rect area)
    {
        area = InGroup(area);
        Rect clip = Common(area, mArea.Clip);
        mOuter.Push(mArea);
        mArea = new Area { Clip = clip, Origin = new(area.X, area.Y), Left = area.X, Top = area.Y, Width = area.Width };
        mArea.Next = mArea.Origin;
    }

    public void Begin(float width, bool isRow)
    {
        mOuter.Push(mArea);
        mArea.Kind = isRow ? AreaKind.Row : AreaKind.Column;
        (mArea.Left, mArea.Top, mArea.Width, mArea.Height) = (mArea.Next.X, mArea.Next.Y, width, 0);
    }

    public void End()
    {
        Area ended = mArea;
        mArea = mOuter.Pop();
        if (ended.Kind == AreaKind.Group)
            return;
        float height = ended.Kind == AreaKind.Row ? ended.Height : MathF.Max(0, ended.Next.Y - GAP - ended.Top);
        Take(height, ended.Width);
    }

    /// <param name="width">As wide as there is room unless given.</param>
    public Rect Take(float height, float? width = null)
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

    private static Rect Common(Rect a, Rect b)
    {
        float left = MathF.Max(a.XMin, b.XMin), top = MathF.Max(a.YMin, b.YMin);
        float right = MathF.Min(a.XMax, b.XMax), bottom = MathF.Min(a.YMax, b.YMax);
        return new(left, top, MathF.Max(0, right - left), MathF.Max(0, bottom - top));
    }
}
