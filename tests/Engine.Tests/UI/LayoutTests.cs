/*
 * Checks the positions and sizes that row, column and grid layouts give to their children. The
 * tests build a small tree with AddElement, change settings and call Step, because the layouts do
 * their work during a frame; only then do they read the result. GetScreenRect measures from the
 * lower left corner, whereas the layouts start at the upper edge, so many expected Y values are a
 * height minus the sizes of the children above.
 */
using Xunit;

namespace Engine.Tests.UI;

public sealed class LayoutTests : InterfaceTest
{
    /// <summary>Returns the rectangle of an element in pixels from the lower left corner of the screen.</summary>
    private static Rect GetScreenRect(Component element)
    {
        var rect = (RectTransform)element.Transform;
        Span<Vector3> corners = stackalloc Vector3[4];
        rect.GetWorldCorners(corners);
        // The corner at index 0 is the lower left one and the corner at index 2 the upper right
        // one. Two opposite corners describe the rectangle only while the element is not rotated.
        Vector3 lowerLeft = corners[0], upperRight = corners[2];
        return new Rect(lowerLeft.X, lowerLeft.Y, upperRight.X - lowerLeft.X, upperRight.Y - lowerLeft.Y);
    }

    /// <summary>Adds a row in the lower left corner, with a padding on the left and on the right.</summary>
    private RowLayout AddRow(float width, float height, float sidePadding, float spacing)
    {
        // The row starts at the origin of the canvas, so positions inside it equal screen
        // positions.
        RowLayout row = AddElement<RowLayout>(0, 0, width, height);
        // X is the left padding and Z the right one.
        row.Padding = new Vector4(sidePadding, 0, sidePadding, 0);
        row.Spacing = spacing;
        return row;
    }

    [Fact]
    public void Flexible_children_share_the_remaining_width_of_a_row()
    {
        RowLayout row = AddRow(width: 400, height: 100, sidePadding: 10, spacing: 5);
        RectTransform inflexible = AddElement<RectTransform>(0, 0, 50, 40, row);
        LayoutElement oneShare = AddElement<LayoutElement>(0, 0, 10, 40, row);
        LayoutElement threeShares = AddElement<LayoutElement>(0, 0, 10, 40, row);
        // The shares are weights: 320 / (1 + 3) = 80 pixels for one share and 240 for three.
        oneShare.FlexibleWidth = 1;
        threeShares.FlexibleWidth = 3;

        Step();

        // Without the padding and the two gaps, 370 pixels remain. The first child needs 50 of them, and the other two share
        // 320. All children are at the upper edge of the row, and have a height of 40.
        const float Y = 100 - 40;
        // The left edges follow from the widths: 10, then 10 + 50 + 5 = 65, then 65 + 80 + 5 =
        // 150. The last child ends at 390, where the right padding begins.
        Assert.Equal(new Rect(10, Y, 50, 40), GetScreenRect(inflexible));
        Assert.Equal(new Rect(65, Y, 80, 40), GetScreenRect(oneShare));
        Assert.Equal(new Rect(150, Y, 240, 40), GetScreenRect(threeShares));
    }

    [Fact]
    public void Only_children_with_a_smaller_minimum_shrink_if_a_row_is_too_narrow()
    {
        RowLayout row = AddRow(width: 400, height: 100, sidePadding: 10, spacing: 5);
        AddElement<RectTransform>(0, 0, 50, 40, row);
        LayoutElement shrinking = AddElement<LayoutElement>(0, 0, 10, 40, row);
        LayoutElement constant = AddElement<LayoutElement>(0, 0, 10, 40, row);
        // The layout must also notice settings that change after its first update.
        Step();

        // Stretches the children across the row, so they are expected at Y = 0 with its full
        // height of 100 instead of 40.
        row.ExpandChildren = true;
        // The preferred widths add up to 50 + 400 + 100 = 550, which is 180 more than the 370
        // available. This child gives up all of it and gets 220, still above its minimum of 100.
        shrinking.PreferredWidth = 400;
        shrinking.MinWidth = 100;
        constant.PreferredWidth = 100;

        Step();

        // Without the padding and the two gaps, 370 pixels remain. The other two children need 50 + 100 of them.
        Assert.Equal(new Rect(65, 0, 220, 100), GetScreenRect(shrinking));
        Assert.Equal(new Rect(290, 0, 100, 100), GetScreenRect(constant));
    }

    [Fact]
    public void One_frame_is_enough_for_nested_layouts_with_wrapped_text()
    {
        const float SPACING = 10, LAST_HEIGHT = 30;
        // The width of 200 is fixed, but FitHeight replaces the height of 10. Widths must pass
        // down from the column through the row to the text before the wrapped height can pass back
        // up, all within one Step.
        ColumnLayout column = AddElement<ColumnLayout>(0, 0, 200, 10);
        column.FitHeight = true;
        column.ExpandChildren = true;
        column.Spacing = SPACING;
        RowLayout row = AddElement<RowLayout>(0, 0, 10, 10, column);
        row.FitHeight = true;
        Text text = AddElement<Text>(0, 0, 10, 10, row);
        text.Value = "Several words that need more than one line in so narrow a column";
        RectTransform last = AddElement<RectTransform>(0, 0, 10, LAST_HEIGHT, column);

        Step();
        Assert.Equal(200, text.Rect.Rect.Width);
        Assert.True(text.PreferredHeight > 60, "The text has only one or two lines.");
        // The height of the text need not be a whole number, hence the tolerance.
        Assert.Equal(text.PreferredHeight + SPACING + LAST_HEIGHT, column.Rect.Rect.Height, 0.01f);
        // The edges show that the children were also placed for the new height, not for the old
        // one.
        Assert.Equal(GetScreenRect(column).YMin, GetScreenRect(last).YMin, 0.01f);
        Assert.Equal(GetScreenRect(column).YMax, GetScreenRect(text).YMax, 0.01f);

        // A shorter text must make the column smaller again, also within one frame.
        text.Value = "One line";
        Step();
        Assert.Equal(text.PreferredHeight + SPACING + LAST_HEIGHT, column.Rect.Rect.Height, 0.01f);
    }

    [Fact]
    public void A_column_leaves_no_room_for_inactive_ignored_and_destroyed_children()
    {
        const float HEIGHT = 300;
        ColumnLayout column = AddElement<ColumnLayout>(0, 0, 100, HEIGHT);
        RectTransform first = AddElement<RectTransform>(0, 0, 100, 50, column);
        RectTransform second = AddElement<RectTransform>(0, 0, 100, 50, column);
        Step();
        Assert.Equal(HEIGHT - 50 - 50, GetScreenRect(second).Y);

        first.SceneObject.SetActive(false);
        Step();
        Assert.Equal(HEIGHT - 50, GetScreenRect(second).Y);

        first.SceneObject.SetActive(true);
        // The child is active again, so only Ignore can keep it from taking room.
        first.SceneObject.AddComponent<LayoutElement>().Ignore = true;
        Step();
        Assert.Equal(HEIGHT - 50, GetScreenRect(second).Y);

        // The destruction and the new child fall into the same frame. The third child must be at
        // the top, at 300 - 20 = 280.
        EngineObject.Destroy(second.SceneObject);
        RectTransform third = AddElement<RectTransform>(0, 0, 100, 20, column);
        Step();
        Assert.Equal(HEIGHT - 20, GetScreenRect(third).Y);
    }

    [Fact]
    public void A_grid_fills_its_rows_from_the_upper_left_and_sets_its_own_height()
    {
        // The width is enough for three columns: 70 + 10 + 70 + 10 + 70.
        GridLayout grid = AddElement<GridLayout>(0, 0, 230, 10);
        grid.CellSize = new Vector2(70, 40);
        grid.Spacing = new Vector2(10, 5);
        grid.FitHeight = true;
        var cells = new List<RectTransform>();
        // Seven cells in three columns need three rows, the last with a single cell. The grid
        // replaces their size of 1 × 1.
        for (int i = 0; i < 7; i++)
            cells.Add(AddElement<RectTransform>(0, 0, 1, 1, grid));

        Step();

        Assert.Equal(40 + 5 + 40 + 5 + 40, grid.Rect.Rect.Height);
        // Index 4 is the second cell of the second row, with one row and one gap below it. Index 6
        // is the first cell of the last row.
        RectTransform middle = cells[4], lowerLeft = cells[6];
        Assert.Equal(new Rect(70 + 10, 40 + 5, 70, 40), GetScreenRect(middle));
        Assert.Equal(new Rect(0, 0, 70, 40), GetScreenRect(lowerLeft));
    }
}
