using Xunit;

namespace Engine.Tests.UI;

public sealed class RectTransformTests : InterfaceTest
{
    [Fact]
    public void Anchors_hold_the_edges_while_the_parent_grows()
    {
        RectTransform parent = Add<RectTransform>(100, 50, 200, 100);
        RectTransform child = Add<RectTransform>(0, 0, 0, 0, parent);
        (child.AnchorMin, child.AnchorMax) = (new Vector2(0, 0.5f), Vector2.One);
        (child.OffsetMin, child.OffsetMax) = (new Vector2(10, 5), new Vector2(-20, -5));
        Step();
        Assert.Equal(new Vector2(170, 40), child.Rect.Size);
        Assert.Equal(new Vector3(110, 105, 0), child.Position);

        parent.SizeDelta = new Vector2(400, 200);
        Assert.Equal(new Vector2(370, 90), child.Rect.Size);
        Assert.Equal(new Vector3(110, 155, 0), child.Position);
        child.Pivot = Vector2.One;
        Assert.Equal(new Vector2(370, 90), child.Rect.Size);
    }

    [Fact]
    public void Adding_one_keeps_place_parent_and_children()
    {
        var plain = new SceneObject("plain");
        var child = new SceneObject("child");
        plain.Transform.SetParent(Screen.Transform, false);
        child.Transform.SetParent(plain.Transform, false);
        plain.Transform.LocalPosition = new Vector3(30, 20, 5);
        var rect = plain.AddComponent<RectTransform>();
        Assert.Same(rect, plain.Transform);
        Assert.Same(rect, child.Transform.Parent);
        Assert.Equal(new Vector3(30, 20, 5), rect.LocalPosition);
        Assert.Equal(new Vector2(30, 20), rect.AnchoredPosition);
    }

    [Fact]
    public void Screen_points_find_their_way_into_turned_and_scaled_elements()
    {
        RectTransform rect = Add<RectTransform>(500, 250, 100, 100);
        rect.LocalScale = new Vector3(2);
        rect.LocalEulerAngles = new Vector3(0, 0, 90);
        Step();
        Assert.True(rect.TryGetLocalPoint(new Vector2(480, 290), null, out Vector2 local));
        Assert.Equal(20, local.X, 0.01f);
        Assert.Equal(10, local.Y, 0.01f);
        Assert.True(rect.ContainsScreenPoint(new Vector2(480, 290), null));
        Assert.False(rect.ContainsScreenPoint(new Vector2(510, 290), null));
    }

    [Theory]
    [InlineData(1136, 640, 1f)]
    [InlineData(1920, 1080, 1.6875f)]
    [InlineData(2560, 1080, 1.6875f)]
    [InlineData(800, 600, 0.70423f)]
    public void The_design_area_fits_every_window(int width, int height, float scale)
    {
        var scaler = new CanvasScaler();
        Assert.Equal(scale, scaler.GetScale(new Vector2(width, height)), 0.0001f);
    }

    [Fact]
    public void A_canvas_covers_its_window_in_design_units()
    {
        Screen.AddComponent<CanvasScaler>().DesignSize = new Vector2(500, 250);
        RectTransform corner = Add<RectTransform>(0, 0, 10, 10);
        corner.AnchorMin = corner.AnchorMax = corner.Pivot = Vector2.One;
        Step();
        Assert.Equal(2, Screen.GetComponent<Canvas>()!.ScaleFactor);
        Assert.Equal(new Vector2(500, 250), ((RectTransform)Screen.Transform).Rect.Size);
        Assert.Equal(new Vector3(1000, 500, 0), corner.Position);
    }
}
