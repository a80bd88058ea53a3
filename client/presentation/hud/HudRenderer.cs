using System.Numerics;
using System.Runtime.InteropServices;
using Engine;

namespace Kestrun;

/// <summary>
/// Draws a flat shape at the position of its object. All shapes with the same material are drawn in one call.
/// </summary>
public sealed class HudRenderer : Renderer
{
    /// <summary>A shape that moves less than this part of a pixel in a frame counts as still.</summary>
    private const float MAX_STILL_MOVEMENT = 0.02f;

    // The corners of the box around the shape, relative to the object.
    private Vector3 mMin;
    private Vector3 mMax;
    private Vector2 mLastPixel;

    /// <summary>The shape, relative to the object. Call <see cref="UpdateBounds"/> after each change.</summary>
    public VertexBuilder Shape { get; } = new();

    /// <summary>The shape's offset from its object.</summary>
    public Vector2 Offset { get; set; }

    public float Opacity { get; set; } = 1;

    public override Bounds Bounds => Bounds.FromMinMax(Position + mMin, Position + mMax);

    private Vector3 Position => Transform.Position + new Vector3(Offset, 0);

    public void UpdateBounds()
    {
        mMin = Shape.Vertices.Count > 0 ? Shape.Vertices[0].Position : default;
        mMax = mMin;
        foreach (ref readonly UIVertex vertex in CollectionsMarshal.AsSpan(Shape.Vertices))
        {
            mMin = Vector3.Min(mMin, vertex.Position);
            mMax = Vector3.Max(mMax, vertex.Position);
        }
    }

    protected override void AddToDrawList(Camera camera, DrawList list)
    {
        if (Shape.Indices.Count == 0 || Opacity <= 0)
            return;

        // Move the shape so that this corner is on a whole pixel, where letters are sharp. The last vertex is a corner
        // of the text or image itself, because outlines are added first.
        Vector3 corner = Position + Shape.Vertices[^1].Position;
        Vector3 position = Position + GetOffsetToWholePixel(corner, camera);
        DrawShape shape = list.AllocateShape(Shape.Vertices.Count, Shape.Indices.Count);
        CollectionsMarshal.AsSpan(Shape.Vertices).CopyTo(shape.Vertices);
        CollectionsMarshal.AsSpan(Shape.Indices).CopyTo(shape.Indices);
        foreach (ref UIVertex vertex in shape.Vertices)
        {
            vertex.Position += position;
            vertex.Color.A = (byte)(vertex.Color.A * Opacity);
        }
        list.Add(shape, position, GetMaterial(0), Order);
    }

    /// <summary>
    /// Returns the offset from a corner to the nearest whole pixel, where letters are sharp. A moving shape gets no
    /// offset, because it would tremble.
    /// </summary>
    private Vector3 GetOffsetToWholePixel(Vector3 corner, Camera camera)
    {
        float scale = camera.PixelHeight / (camera.OrthographicSize * 2);
        Vector2 fromMiddle = (corner - camera.Transform.Position).AsVector2() * scale;
        Vector2 pixel = fromMiddle + new Vector2(camera.PixelWidth, camera.PixelHeight) / 2;
        bool isStill = Vector2.DistanceSquared(pixel, mLastPixel) < MAX_STILL_MOVEMENT * MAX_STILL_MOVEMENT;
        mLastPixel = pixel;
        return isStill ? new Vector3(Vector2.Round(pixel) - pixel, 0) / scale : default;
    }
}
