using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Util;

public class MathHelperTests : WorldTest
{
    [Fact]
    public void Numbers_are_equal_if_they_differ_by_less_than_epsilon()
    {
        // The default epsilon is 0.0001.
        Assert.True(MathHelper.FloatEqual(1, 1.00009f));
        Assert.False(MathHelper.FloatEqual(1, 1.0002f));
        Assert.False(MathHelper.FloatEqual(1, 1, epsilon: 0));
        Assert.False(MathHelper.FloatEqual(float.NaN, float.NaN));
        Assert.True(MathHelper.Vector3EqualNoY(new(1, 5, 2), new(1, -7, 2)));
        Assert.False(MathHelper.QuaternionEqual(Quaternion.Identity, -Quaternion.Identity));
    }

    [Fact]
    public void Arrays_are_equal_if_their_lengths_and_elements_are_equal()
    {
        Assert.True(MathHelper.FloatArrayEqual(null, null));
        Assert.False(MathHelper.FloatArrayEqual(null, []));
        Assert.False(MathHelper.FloatArrayEqual([1], [1, 2]));
        Assert.True(MathHelper.Vector3ArrayEqual([Vector3.One], [Vector3.One]));
        Assert.False(MathHelper.Vector3ArrayEqual([Vector3.One], [Vector3.Zero]));
    }

    [Fact]
    public void Arrays_are_converted_to_vectors_if_they_have_the_right_length()
    {
        Assert.Equal(new Vector3(1, 2, 3), MathHelper.ToVector3([1, 2, 3]));
        Assert.Equal(Vector3.Zero, MathHelper.ToVector3([1, 2, 3, 4]));

        Assert.Equal(new Vector2(1, 2), MathHelper.Vector2([1f, 2f]));
        Assert.Equal(Vector2.Zero, MathHelper.Vector2([1f, 2f, 3f]));
        Assert.Equal(1, CountErrors("传入的float[]无法转为Vector2."));
    }

    [Fact]
    public void Arrays_are_converted_to_colours_and_back()
    {
        // Only the lowest 8 bits of each number count, so the alpha 256 is 0. The fifth number is ignored.
        Assert.Equal(new Color(1, 0, 128 / 255f, 0), MathHelper.Color([255, 0, 128, 256, 7]));
        Assert.Equal(Color.White, MathHelper.Color([255, 0, 128]));
        Assert.Equal([255, 127, 254, 0], MathHelper.Int4Array(new(1, 0.5f, 0.999f, 0)));
    }

    [Theory]
    [InlineData(1, 0, 0, 0, 1)]
    [InlineData(0, 1, 0, 0, 1 / 255f)]
    [InlineData(0, 0, 1, 0, 1 / 65025f)]
    // This number isn't 255 to the power of 3, as one may expect, but it must stay as it is.
    [InlineData(0, 0, 0, 1, 1 / 160581375f)]
    public void PackColorToFloat_uses_the_factors_that_the_shaders_expect(
        float r, float g, float b, float a, float expected)
    {
        float packed = MathHelper.PackColorToFloat(r, g, b, a);

        // Compare the bits, because even the smallest difference would change the colour.
        Assert.Equal(BitConverter.SingleToInt32Bits(expected), BitConverter.SingleToInt32Bits(packed));
    }

    /// <summary>A box in front of an object that stands at the origin and looks along z.</summary>
    /// <param name="HalfWidth">The distance from the object to the left and to the right side.</param>
    /// <param name="Below">The distance from the object down to the bottom of the box.</param>
    private readonly record struct FrontBox(float HalfWidth, float Height, float Length, float Below);

    [Fact]
    public void A_point_is_found_in_the_box_in_front_of_an_object()
    {
        // The box reaches from -1 to 1 along x, from -0.5 to 1.5 along y, and from 0 to 4 along z.
        var box = new FrontBox(HalfWidth: 1, Height: 2, Length: 4, Below: 0.5f);
        AssertIsInside(true, box, new(0.9f, 1.4f, 3.9f));
        AssertIsInside(false, box, new(0, 1.6f, 2));
        AssertIsInside(false, box, new(0, 0, -0.1f));

        // Without a width, the box is a plane, in which x is 0.
        FrontBox plane = box with { HalfWidth = 0 };
        AssertIsInside(true, plane, new(0, 1, 2));
        AssertIsInside(false, plane, new(0.1f, 1, 2));

        // With nothing but a width, the box is a line from -1 to 1 along x.
        var line = new FrontBox(HalfWidth: 1, Height: 0, Length: 0, Below: 0);
        AssertIsInside(true, line, new(0.5f, 0, 0));
        AssertIsInside(false, line, new(0.5f, 0, 3));
    }

    /// <summary>Checks a point, and then the same point and box after the object has moved and turned.</summary>
    private static void AssertIsInside(bool expected, FrontBox box, Vector3 point)
    {
        Transform body = new SceneObject("body").Transform;
        bool isInside = MathHelper.Cubecollision(body, point, box.HalfWidth, box.Length, box.Height, box.Below);
        Assert.True(isInside == expected, $"{point} in {box}: {isInside}");

        body.Position = new(500, 0, -300);
        body.EulerAngles = new(0, 30, 0);
        Vector3 movedPoint = body.TransformPoint(point);
        // The box is a little wider here, because the corners are rounded.
        float halfWidth = box.HalfWidth * 1.001f;
        isInside = MathHelper.Cubecollision(body, movedPoint, halfWidth, box.Length, box.Height, box.Below);
        Assert.True(isInside == expected, $"{point} in {box}, moved and turned: {isInside}");
    }

    [Fact]
    public void Rectangles_can_be_cut_and_enlarged()
    {
        var rect = new Rect(0, 0, 10, 10);

        // These methods move one edge by 2, downwards or to the right.
        Assert.Equal(new(0, 2, 10, 8), MathHelper.OffsetTop(rect, 2));
        Assert.Equal(new(0, 0, 10, 12), MathHelper.OffsetBottom(rect, 2));
        Assert.Equal(new(2, 0, 8, 10), MathHelper.OffsetLeft(rect, 2));
        // This one moves all edges outwards.
        Assert.Equal(new(-2, -2, 14, 14), MathHelper.OffsetPath(rect, 2));
        // These return a part of the rectangle: a strip at the bottom, the middle of the width, and the right half.
        Assert.Equal(new(0, 8, 10, 2), MathHelper.Bottom(rect, 2));
        Assert.Equal(new(2, 0, 6, 4), MathHelper.Width(new(0, 0, 10, 4), 6));
        Assert.Equal(new(5, 0, 5, 10), MathHelper.Position(rect, new(0.5f, 0, 0.5f, 1)));
    }

    [Fact]
    public void A_Bezier_curve_leads_from_the_first_point_to_the_last()
    {
        Vector3 p0 = new(0, 0, 0);
        Vector3 p1 = new(0, 1, 0);
        Vector3 p2 = new(1, 1, 0);
        Vector3 p3 = new(1, 0, 0);

        // A time before the start or after the end has no effect.
        Assert.Equal(p0, MathHelper.GetBezierPoint(p0, p1, p2, p3, -1));
        Assert.Equal(p3, MathHelper.GetBezierPoint(p0, p1, p2, p3, 2));

        // In the middle, the points have the weights 1/8, 3/8, 3/8 and 1/8, and the velocity is 3/4 * (p3 + p2 - p1 - p0).
        Assert.Equal(new(0.5f, 0.75f, 0), MathHelper.GetBezierPoint(p0, p1, p2, p3, 0.5f));
        Assert.Equal(new(1.5f, 0, 0), MathHelper.GetBezierVelocity(p0, p1, p2, p3, 0.5f));
    }

    [Fact]
    public void Lines_intersect_between_or_at_their_ends()
    {
        Vector2 start = new(0, 0);
        Vector2 end = new(2, 0);

        // The z of the last point is ignored.
        Assert.True(MathHelper.LineSegmentsIntersection(start, end, new(1, -1), new(1, 1, 9), out Vector2 intersection));
        Assert.Equal(new(1, 0), intersection);

        Assert.True(MathHelper.LineSegmentsIntersection(start, end, end, new(2, 5, 0), out _));

        // The first line ends before the other one.
        Assert.False(MathHelper.LineSegmentsIntersection(start, end, new(3, -1), new(3, 1, 0), out _));

        // The lines are parallel.
        Assert.False(MathHelper.LineSegmentsIntersection(start, end, new(0, 1), new(2, 1, 0), out intersection));
        Assert.Equal(Vector2.Zero, intersection);
    }

    private class Frame
    {
        private readonly float mTime = 1;
        public float Time { get => mTime; init => mTime = value; }
    }

    private sealed class EffectFrame : Frame
    {
        public string? Name = "default";
        public List<float[]> Points = [];
        public Vector3 Offset;
    }

    [Fact]
    public void A_deep_copy_has_equal_values_but_its_own_objects()
    {
        var frame = new EffectFrame { Time = 3, Name = null, Points = { new float[] { 1, 2 } }, Offset = Vector3.One };

        EffectFrame copy = MathHelper.DeepClone(frame);

        Assert.Equal(3, copy.Time);
        Assert.Equal(Vector3.One, copy.Offset);
        Assert.Equal([1, 2], copy.Points[0]);
        Assert.NotSame(frame.Points[0], copy.Points[0]);
        // If a field is null, the copy keeps the value from its constructor.
        Assert.Equal("default", copy.Name);

        Assert.Throws<ArgumentNullException>(() => MathHelper.DeepClone<Frame>(null));
    }

    [Fact]
    public void Objects_are_equal_if_all_their_fields_are_equal()
    {
        Assert.True(MathHelper.SerializableObjectEqual(CreateFrame(time: 1), CreateFrame(time: 1)));
        Assert.False(MathHelper.SerializableObjectEqual(CreateFrame(time: 1), CreateFrame(time: 2)));
        Assert.False(MathHelper.SerializableObjectEqual(CreateFrame(time: 1), null));

        EffectFrame CreateFrame(float time) => new() { Time = time, Points = { new float[] { 1, 2 } } };
    }
}
