namespace Engine;

/// <summary>Places its children in cells of equal size, row by row from the upper left.</summary>
public sealed class GridLayout : Layout
{
    private Vector2 mCellSize = new(100, 100);
    private Vector2 mSpacing;
    private int mColumns;

    public Vector2 CellSize { get => mCellSize; set => Change(ref mCellSize, value); }
    public Vector2 Spacing { get => mSpacing; set => Change(ref mSpacing, value); }
    /// <summary>The number of columns; 0 for as many as fit.</summary>
    public int Columns { get => mColumns; set => Change(ref mColumns, value); }

    internal override void Measure(int axis)
    {
        // Without a fixed number of columns, the preferred width is that of a single row. The preferred height depends
        // on how many columns really fit.
        int columns = axis == 0 && mColumns <= 0 ? Children.Count : ColumnCount;
        int cells = axis == 0 ? columns : GetRowCount(columns);
        MeasuredSize[axis] = GetLength(cells, axis) + GetTotalPadding(axis);
    }

    private protected override void ArrangeChildren(int axis)
    {
        int columns = ColumnCount;
        int cells = axis == 0 ? Math.Min(columns, Children.Count) : GetRowCount(columns);
        float room = Rect.Rect.Size[axis] - GetTotalPadding(axis);
        float unusedRoom = room - GetLength(cells, axis);
        float step = mCellSize[axis] + mSpacing[axis];
        for (int i = 0; i < Children.Count; i++)
        {
            int column = i % columns, row = i / columns;
            // Columns are counted from the left, rows from the top.
            float start = axis == 0
                ? unusedRoom * Align.GetAnchor().X + column * step
                : room - unusedRoom * (1 - Align.GetAnchor().Y) - row * step - mCellSize.Y;
            PlaceChild(Children[i], axis, start, mCellSize[axis]);
        }
    }

    private int ColumnCount
    {
        get
        {
            if (mColumns > 0)
                return mColumns;
            float step = Math.Max(1, mCellSize.X + mSpacing.X);
            // The last column has no spacing after it, so add that to the width. The 0.01 is for rounding errors.
            return Math.Max(1, (int)((Rect.Rect.Width - GetTotalPadding(0) + mSpacing.X + 0.01f) / step));
        }
    }

    private int GetRowCount(int columns) => (Children.Count + columns - 1) / columns;

    /// <summary>Returns the length of a number of cells along an axis, with the spacing between them.</summary>
    private float GetLength(int cells, int axis) =>
        cells == 0 ? 0 : cells * (mCellSize[axis] + mSpacing[axis]) - mSpacing[axis];
}
