using System.Numerics;
using System.Runtime.InteropServices;
using Engine;

namespace Kestrun;

/// <summary>
/// Draws a flat shape where its object stands. Shapes that share a material are drawn in one call, however many there are.
/// </summary>
public sealed class HudRenderer : Renderer
{
    /// <summary>Who moves less than this part of a pixel in a frame stands still.</summary>
    private const float STILL = 0.02f;

    private Vector3 mMin, mMax;
    private Vector2 mLastPixel;

    /// <summary>Relative to the object. Whoever changes it calls <see cref="Settle"/>.</summary>
    public VertexBuilder Shape { get; } = new();

    /// <summary>How far the shape is moved away from its object.</summary>
    public Vector2 Offset { get; set; }

    public float Opacity { get; set; } = 1;

    public override Bounds Bounds => Bounds.FromMinMax(Place + mMin, Place + mMax);

    private Vector3 Place => Transform.Position + new Vector3(Offset, 0);

    public void Settle()
    {
        (mMin, mMax) = Shape.Vertices is [var first, ..] ? (first.Position, first.Position) : default;
        foreach (ref readonly UIVertex vertex in CollectionsMarshal.AsSpan(Shape.Vertices))
            (mMin, mMax) = (Vector3.Min(mMin, vertex.Position), Vector3.Max(mMax, vertex.Position));
    }

    protected override void Collect(Camera camera, DrawList list)
    {
        if (Shape.Indices.Count == 0 || Opacity <= 0)
            return;
        Vector3 place = Place + ToPixels(Place + Shape.Vertices[^1].Position, camera);
        DrawShape shape = list.MakeShape(Shape.Vertices.Count, Shape.Indices.Count);
        CollectionsMarshal.AsSpan(Shape.Vertices).CopyTo(shape.Vertices);
        CollectionsMarshal.AsSpan(Shape.Indices).CopyTo(shape.Indices);
        foreach (ref UIVertex vertex in shape.Vertices)
        {
            vertex.Position += place;
            vertex.Color.A = (byte)(vertex.Color.A * Opacity);
        }
        list.Add(shape, place, MaterialOf(0), Order);
    }

    /// <summary>
    /// The way from a corner to the nearest whole pixel, where letters are sharp. What moves doesn't go there, for it would
    /// tremble.
    /// </summary>
    private Vector3 ToPixels(Vector3 corner, Camera camera)
    {
        float scale = camera.PixelHeight / (camera.OrthographicSize * 2);
        Vector2 fromMiddle = (corner - camera.Transform.Position).AsVector2() * scale;
        Vector2 pixel = fromMiddle + new Vector2(camera.PixelWidth, camera.PixelHeight) / 2;
        bool isStill = Vector2.DistanceSquared(pixel, mLastPixel) < STILL * STILL;
        mLastPixel = pixel;
        return isStill ? new Vector3(Vector2.Round(pixel) - pixel, 0) / scale : default;
    }
}
