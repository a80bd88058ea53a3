/*
 * Checks how anchors, offsets, pivot, rotation and scale lead to sizes and positions, and how a
 * canvas is scaled to its window. The trees come from AddElement, which puts anchors and pivot in
 * the lower left corner, and tests then change what they examine. Some values are read right after
 * a setter, without a Step, so they must be up to date at once.
 */
using Xunit;

namespace Engine.Tests.UI;

public sealed class RectTransformTests : InterfaceTest
{
    [Fact]
    public void An_element_between_two_anchors_is_resized_with_its_parent()
    {
        RectTransform parent = AddElement<RectTransform>(100, 50, 200, 100);
        // The anchors span the upper half of the parent. The margins are 10 on the left, 20 on the right, and 5 above
        // and below.
        RectTransform child = AddElement<RectTransform>(0, 0, 0, 0, parent);
        child.AnchorMin = new Vector2(0, 0.5f);
        child.AnchorMax = Vector2.One;
        child.OffsetMin = new Vector2(10, 5);
        // OffsetMax is measured from the upper right anchor, so a margin towards the inside is
        // negative.
        child.OffsetMax = new Vector2(-20, -5);
        Step();
        Assert.Equal(new Vector2(200 - 30, 50 - 10), child.Rect.Size);
        // The pivot is the lower left corner, so Position is that corner: the parent's corner,
        // plus half of its height, plus the margins.
        Assert.Equal(new Vector3(100 + 10, 50 + 50 + 5, 0), child.Position);

        // The area between the anchors grows to 400 × 100, while the margins stay the same.
        parent.SizeDelta = new Vector2(400, 200);
        Assert.Equal(new Vector2(400 - 30, 100 - 10), child.Rect.Size);
        Assert.Equal(new Vector3(100 + 10, 50 + 100 + 5, 0), child.Position);

        // Moving the pivot must not change the size.
        child.Pivot = Vector2.One;
        Assert.Equal(new Vector2(400 - 30, 100 - 10), child.Rect.Size);
    }

    [Fact]
    public void A_rect_transform_replaces_the_plain_one_and_keeps_position_parent_and_children()
    {
        var plain = new SceneObject("plain");
        var child = new SceneObject("child");
        plain.Transform.SetParent(Canvas.Transform, keepWorld: false);
        child.Transform.SetParent(plain.Transform, keepWorld: false);
        plain.Transform.LocalPosition = new Vector3(30, 20, 5);

        var rect = plain.AddComponent<RectTransform>();

        Assert.Same(rect, plain.Transform);
        Assert.Same(Canvas.Transform, rect.Parent);
        // The child must refer to the new transform, not to the one that was replaced.
        Assert.Same(rect, child.Transform.Parent);
        Assert.Equal(new Vector3(30, 20, 5), rect.LocalPosition);
        Assert.Equal(new Vector2(30, 20), rect.AnchoredPosition);
    }

    [Fact]
    public void Screen_points_are_converted_to_coordinates_of_rotated_and_scaled_elements()
    {
        // After the rotation, the element's x axis points up and its y axis points to the left.
        RectTransform rect = AddElement<RectTransform>(500, 250, 100, 100);
        rect.LocalScale = new Vector3(2);
        rect.LocalEulerAngles = new Vector3(0, 0, 90);
        Step();

        var inside = new Vector2(500 - 20, 250 + 40);
        Assert.True(rect.TryGetLocalPoint(inside, camera: null, out Vector2 local));
        // Moving 40 pixels up the screen is 40 / 2 = 20 units along the local x axis, and 20
        // pixels to the left are 10 units along y.
        Assert.Equal(40 / 2, local.X, 0.01f);
        Assert.Equal(20 / 2, local.Y, 0.01f);
        Assert.True(rect.ContainsScreenPoint(inside, camera: null));

        // Without the rotation, this point would be inside.
        var outside = new Vector2(500 + 10, 250 + 40);
        Assert.False(rect.ContainsScreenPoint(outside, camera: null));
    }

    [Theory]
    [InlineData(1136, 640, 1f)]
    [InlineData(1920, 1080, 1080 / 640f)]
    [InlineData(2560, 1080, 1080 / 640f)]
    [InlineData(800, 600, 800 / 1136f)]
    public void The_whole_design_area_of_1136_by_640_fits_into_every_window(int width, int height, float expectedScale)
    {
        var scaler = new CanvasScaler();
        // The scale is the smaller of the two ratios. For 2560 × 1080, the width allows 2.25 but
        // the height only 1.6875; for 800 × 600, the width is the limit with about 0.704.
        Assert.Equal(expectedScale, scaler.GetScale(new Vector2(width, height)), 0.0001f);
    }

    [Fact]
    public void A_canvas_covers_the_window_in_design_units()
    {
        // The design area is half as large as the window.
        var designSize = new Vector2(500, 250);
        Canvas.SceneObject.AddComponent<CanvasScaler>().DesignSize = designSize;
        RectTransform upperRight = AddElement<RectTransform>(0, 0, 10, 10);
        upperRight.AnchorMin = upperRight.AnchorMax = upperRight.Pivot = Vector2.One;

        Step();

        Assert.Equal(2, Canvas.ScaleFactor);
        Assert.Equal(designSize, ((RectTransform)Canvas.Transform).Rect.Size);
        // Position is in pixels even though sizes are in design units, so the corner is at 1000 ×
        // 500.
        Assert.Equal(new Vector3(1000, 500, 0), upperRight.Position);
    }
}
