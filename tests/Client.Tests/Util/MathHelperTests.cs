using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Util;

public class MathHelperTests : WorldTest
{
    [Fact]
    public void Numbers_are_equal_when_less_than_epsilon_apart()
    {
        Assert.True(MathHelper.FloatEqual(1, 1.00009f));
        Assert.False(MathHelper.FloatEqual(1, 1.0002f));
        Assert.False(MathHelper.FloatEqual(1, 1, 0));
        Assert.False(MathHelper.FloatEqual(float.NaN, float.NaN));
        Assert.True(MathHelper.Vector3EqualNoY(new(1, 5, 2), new(1, -7, 2)));
        Assert.False(MathHelper.QuaternionEqual(Quaternion.Identity, -Quaternion.Identity));
    }

    [Fact]
    public void Arrays_are_equal_by_length_and_elements()
    {
        Assert.True(MathHelper.FloatArrayEqual(null, null));
        Assert.False(MathHelper.FloatArrayEqual(null, []));
        Assert.False(MathHelper.FloatArrayEqual([1], [1, 2]));
        Assert.True(MathHelper.Vector3ArrayEqual([Vector3.One], [Vector3.One]));
        Assert.False(MathHelper.Vector3ArrayEqual([Vector3.One], [Vector3.Zero]));
    }

    [Fact]
    public void Arrays_of_the_right_length_are_vectors_and_colours()
    {
        Assert.Equal(new Vector3(1, 2, 3), MathHelper.ToVector3([1, 2, 3]));
        Assert.Equal(Vector3.Zero, MathHelper.ToVector3([1, 2, 3, 4]));
        Assert.Equal(new Vector2(1, 2), MathHelper.Vector2([1f, 2f]));
        Assert.Equal(Vector2.Zero, MathHelper.Vector2([1f, 2f, 3f]));
        Assert.Equal(1, CountErrors("传入的float[]无法转为Vector2."));
        Assert.Equal(new Color(1, 0, 128 / 255f, 0), MathHelper.Color([255, 0, 128, 256, 7]));
        Assert.Equal(Color.White, MathHelper.Color([255, 0, 128]));
        Assert.Equal([255, 127, 254, 0], MathHelper.Int4Array(new(1, 0.5f, 0.999f, 0)));
    }

    [Theory]
    [InlineData(1, 0, 0, 0, 0x3F800000)]
    [InlineData(0, 1, 0, 0, 0x3B808081)]
    [InlineData(0, 0, 1, 0, 0x37810182)]
    [InlineData(0, 0, 0, 1, 0x31D5F88C)]
    public void Packed_colours_have_the_weights_of_the_shaders(float r, float g, float b, float a, int bits) =>
        Assert.Equal(bits, BitConverter.SingleToInt32Bits(MathHelper.PackColorToFloat(r, g, b, a)));

    [Theory]
    [InlineData(1, 4, 2, 0.5f, 0.9f, 1.4f, 3.9f, true)]
    [InlineData(1, 4, 2, 0.5f, 0, 1.6f, 2, false)]
    [InlineData(1, 4, 2, 0.5f, 0, 0, -0.1f, false)]
    // Without width it holds only its plane, and without height and depth only a line.
    [InlineData(0, 4, 2, 0.5f, 0, 1, 2, true)]
    [InlineData(0, 4, 2, 0.5f, 0.1f, 1, 2, false)]
    [InlineData(1, 0, 0, 0, 0.5f, 0, 0, true)]
    [InlineData(1, 0, 0, 0, 0.5f, 0, 3, false)]
    public void A_box_before_an_object_holds_what_lies_in_it(
        float width, float distance, float height, float below, float x, float y, float z, bool isInside)
    {
        Transform body = new SceneObject("body").Transform;
        Assert.Equal(isInside, MathHelper.Cubecollision(body, new(x, y, z), width, distance, height, below));
        body.Position = new(500, 0, -300);
        body.EulerAngles = new(0, 30, 0);
        Vector3 turned = body.TransformPoint(new(x, y, z));
        Assert.Equal(isInside, MathHelper.Cubecollision(body, turned, width * 1.001f, distance, height, below));
    }

    [Fact]
    public void Rectangles_are_cut_and_grown()
    {
        var rect = new Rect(0, 0, 10, 10);
        Assert.Equal(new(0, 2, 10, 8), MathHelper.OffsetTop(rect, 2));
        Assert.Equal(new(0, 0, 10, 12), MathHelper.OffsetBottom(rect, 2));
        Assert.Equal(new(2, 0, 8, 10), MathHelper.OffsetLeft(rect, 2));
        Assert.Equal(new(-2, -2, 14, 14), MathHelper.OffsetPath(rect, 2));
        Assert.Equal(new(0, 8, 10, 2), MathHelper.Bottom(rect, 2));
        Assert.Equal(new(2, 0, 6, 4), MathHelper.Width(new(0, 0, 10, 4), 6));
        Assert.Equal(new(5, 0, 5, 10), MathHelper.Position(rect, new(0.5f, 0, 0.5f, 1)));
    }

    [Fact]
    public void A_curve_stays_between_its_ends()
    {
        Vector3 p0 = new(0, 0, 0), p1 = new(0, 1, 0), p2 = new(1, 1, 0), p3 = new(1, 0, 0);
        Assert.Equal(p0, MathHelper.GetBezierPoint(p0, p1, p2, p3, -1));
        Assert.Equal(p3, MathHelper.GetBezierPoint(p0, p1, p2, p3, 2));
        Assert.Equal(new(0.5f, 0.75f, 0), MathHelper.GetBezierPoint(p0, p1, p2, p3, 0.5f));
        Assert.Equal(new(1.5f, 0, 0), MathHelper.GetBezierVelocity(p0, p1, p2, p3, 0.5f));
    }

    [Fact]
    public void Lines_cross_also_at_their_ends()
    {
        Assert.True(MathHelper.LineSegmentsIntersection(new(0, 0), new(2, 0), new(1, -1), new(1, 1, 9), out var at));
        Assert.Equal(new(1, 0), at);
        Assert.True(MathHelper.LineSegmentsIntersection(new(0, 0), new(2, 0), new(2, 0), new(2, 5, 0), out _));
        Assert.False(MathHelper.LineSegmentsIntersection(new(0, 0), new(2, 0), new(3, -1), new(3, 1, 0), out _));
        Assert.False(MathHelper.LineSegmentsIntersection(new(0, 0), new(2, 0), new(0, 1), new(2, 1, 0), out at));
        Assert.Equal(Vector2.Zero, at);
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
    public void A_deep_copy_shares_nothing_but_texts()
    {
        var frame = new EffectFrame { Time = 3, Name = null, Points = { new float[] { 1, 2 } }, Offset = Vector3.One };
        EffectFrame copy = MathHelper.DeepClone(frame);

        Assert.Equal((3, "default", Vector3.One), (copy.Time, copy.Name, copy.Offset));
        Assert.Equal([1, 2], copy.Points[0]);
        Assert.NotSame(frame.Points[0], copy.Points[0]);
        Assert.Throws<ArgumentNullException>(() => MathHelper.DeepClone<Frame>(null));
    }

    [Fact]
    public void Objects_are_equal_when_all_their_fields_are()
    {
        EffectFrame Make(float time) => new() { Time = time, Points = { new float[] { 1, 2 } } };
        Assert.True(MathHelper.SerializableObjectEqual(Make(1), Make(1)));
        Assert.False(MathHelper.SerializableObjectEqual(Make(1), Make(2)));
        Assert.False(MathHelper.SerializableObjectEqual(Make(1), null));
    }
}
