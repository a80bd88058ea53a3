namespace Engine;

/// <summary>Equal cells, row by row from the upper left.</summary>
public sealed class GridLayout : Layout
{
    private Vector2 mCellSize = new(100, 100);
    private Vector2 mSpacing;
    private int mColumns;

    public Vector2 CellSize { get => mCellSize; set => Change(ref mCellSize, value); }
    public Vector2 Spacing { get => mSpacing; set => Change(ref mSpacing, value); }
    /// <summary>0 for as many as fit.</summary>
    public int Columns { get => mColumns; set => Change(ref mColumns, value); }

    internal override void Measure(int axis)
    {
        // As wide as one row, unless the number of columns is given; then as high as that makes it.
        int columns = axis == 0 && mColumns <= 0 ? Children.Count : ColumnCount;
        Measured[axis] = LengthOf(axis == 0 ? columns : RowCount(columns), axis) + PaddingAround(axis);
    }

    private protected override void Arrange(int axis)
    {
        int columns = ColumnCount, rows = RowCount(columns);
        float room = Rect.Rect.Size[axis] - PaddingAround(axis);
        float free = room - LengthOf(axis == 0 ? Math.Min(columns, Children.Count) : rows, axis);
        float step = mCellSize[axis] + mSpacing[axis];
        for (int i = 0; i < Children.Count; i++)
        {
            float start = axis == 0
                ? free * Align.Anchor().X + i % columns * step
                : room - free * (1 - Align.Anchor().Y) - i / columns * step - mCellSize.Y;
            Put(Children[i], axis, start, mCellSize[axis]);
        }
    }

    private int ColumnCount
    {
        get
        {
            if (mColumns > 0)
                return mColumns;
            float step = Math.Max(1, mCellSize.X + mSpacing.X);
            return Math.Max(1, (int)((Rect.Rect.Width - PaddingAround(0) + mSpacing.X + 0.01f) / step));
        }
    }

    private int RowCount(int columns) => (Children.Count + columns - 1) / columns;

    private float LengthOf(int cells, int axis) =>
        cells == 0 ? 0 : cells * (mCellSize[axis] + mSpacing[axis]) - mSpacing[axis];
}
