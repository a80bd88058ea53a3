using Xunit;

namespace Engine.Tests.UI;

public sealed class LayoutTests : InterfaceTest
{
    private Rect PlaceOf(Component element)
    {
        var rect = (RectTransform)element.Transform;
        Span<Vector3> corners = stackalloc Vector3[4];
        rect.GetWorldCorners(corners);
        return new Rect(corners[0].X, corners[0].Y, corners[2].X - corners[0].X, corners[2].Y - corners[0].Y);
    }

    [Fact]
    public void A_row_shares_its_free_room_and_shrinks_what_may_shrink()
    {
        RowLayout row = Add<RowLayout>(0, 0, 400, 100);
        row.Padding = new Vector4(10, 0, 10, 0);
        row.Spacing = 5;
        RectTransform fix = Add<RectTransform>(0, 0, 50, 40, row);
        LayoutElement one = Add<LayoutElement>(0, 0, 10, 40, row), two = Add<LayoutElement>(0, 0, 10, 40, row);
        (one.FlexibleWidth, two.FlexibleWidth) = (1, 3);
        Step();
        Assert.Equal(new Rect(10, 60, 50, 40), PlaceOf(fix));
        Assert.Equal(new Rect(65, 60, 80, 40), PlaceOf(one));
        Assert.Equal(new Rect(150, 60, 240, 40), PlaceOf(two));

        row.ExpandChildren = true;
        (one.FlexibleWidth, two.FlexibleWidth) = (-1, -1);
        (one.PreferredWidth, one.MinWidth, two.PreferredWidth) = (400, 100, 100);
        Step();
        Assert.Equal(new Rect(65, 0, 220, 100), PlaceOf(one));
        Assert.Equal(new Rect(290, 0, 100, 100), PlaceOf(two));
    }

    [Fact]
    public void Nested_layouts_and_wrapped_text_settle_in_one_frame()
    {
        ColumnLayout list = Add<ColumnLayout>(0, 0, 200, 10);
        (list.FitHeight, list.ExpandChildren, list.Spacing) = (true, true, 10);
        RowLayout row = Add<RowLayout>(0, 0, 10, 10, list);
        row.FitHeight = true;
        Text text = Add<Text>(0, 0, 10, 10, row);
        text.Value = "Several words that need more than one line in so narrow a column";
        RectTransform last = Add<RectTransform>(0, 0, 10, 30, list);
        Step();

        float height = text.PreferredHeight;
        Assert.Equal(200, text.Rect.Rect.Width);
        Assert.True(height > 60);
        Assert.Equal(height + 40, list.Rect.Rect.Height, 0.01f);
        Assert.Equal(PlaceOf(list).YMin, PlaceOf(last).YMin, 0.01f);
        Assert.Equal(PlaceOf(list).YMax, PlaceOf(text).YMax, 0.01f);

        text.Value = "One line";
        Step();
        Assert.Equal(text.PreferredHeight + 40, list.Rect.Rect.Height, 0.01f);
    }

    [Fact]
    public void A_layout_follows_children_that_come_go_and_are_passed_over()
    {
        ColumnLayout list = Add<ColumnLayout>(0, 0, 100, 300);
        RectTransform first = Add<RectTransform>(0, 0, 100, 50, list), second = Add<RectTransform>(0, 0, 100, 50, list);
        Step();
        Assert.Equal(200, PlaceOf(second).Y);
        first.SceneObject.SetActive(false);
        Step();
        Assert.Equal(250, PlaceOf(second).Y);
        first.SceneObject.SetActive(true);
        first.SceneObject.AddComponent<LayoutElement>().Ignore = true;
        Step();
        Assert.Equal(250, PlaceOf(second).Y);
        EngineObject.Destroy(second.SceneObject);
        RectTransform third = Add<RectTransform>(0, 0, 100, 20, list);
        Step();
        Assert.Equal(280, PlaceOf(third).Y);
    }

    [Fact]
    public void A_grid_fills_row_by_row_and_takes_the_height_that_it_needs()
    {
        GridLayout grid = Add<GridLayout>(0, 0, 230, 10);
        (grid.CellSize, grid.Spacing, grid.FitHeight) = (new Vector2(70, 40), new Vector2(10, 5), true);
        var cells = Enumerable.Range(0, 7).Select(_ => Add<RectTransform>(0, 0, 1, 1, grid)).ToList();
        Step();
        Assert.Equal(130, grid.Rect.Rect.Height);
        Assert.Equal(new Rect(80, 45, 70, 40), PlaceOf(cells[4]));
        Assert.Equal(new Rect(0, 0, 70, 40), PlaceOf(cells[6]));
    }
}
