namespace Engine;

/// <summary>A point of a band, and how far it is from the band's start to its end, from 0 to 1.</summary>
internal record struct BandPoint(Vector3 Position, float Part);

/// <summary>How a band looks from its start to its end.</summary>
internal readonly record struct BandStyle(float StartWidth, float EndWidth, Color StartColor, Color EndColor)
{
    public float Widest => Math.Max(StartWidth, EndWidth);

    /// <summary>Lays a band through the points that shows its breadth to the camera.</summary>
    public DrawShape Paint(ReadOnlySpan<BandPoint> points, Camera camera, DrawList list)
    {
        int count = points.Length;
        Vector3 eye = camera.Transform.Position;
        DrawShape shape = list.MakeShape(count * 2, (count - 1) * 6);
        Span<UIVertex> vertices = shape.Vertices;
        for (int i = 0; i < count; i++)
        {
            (Vector3 place, float part) = points[i];
            Vector3 way = points[Math.Min(i + 1, count - 1)].Position - points[Math.Max(i - 1, 0)].Position;
            Vector3 side = Vector3.Cross(way, eye - place);
            float length = side.Length();
            if (length > 1e-6f)
                side *= (StartWidth + (EndWidth - StartWidth) * part) / 2 / length;
            Color32 color = Color.Lerp(StartColor, EndColor, part);
            Set(ref vertices[i * 2], place - side, color, new(part, 0));
            Set(ref vertices[i * 2 + 1], place + side, color, new(part, 1));
        }
        for (int i = 0; i + 1 < count; i++)
        {
            int corner = i * 2;
            ReadOnlySpan<int> quad = [corner, corner + 1, corner + 3, corner, corner + 3, corner + 2];
            quad.CopyTo(shape.Indices[(i * 6)..]);
        }
        return shape;
    }

    public Bounds BoundsOf(ReadOnlySpan<BandPoint> points)
    {
        Vector3 min = points[0].Position, max = min;
        foreach (BandPoint point in points)
        {
            min = Vector3.Min(min, point.Position);
            max = Vector3.Max(max, point.Position);
        }
        Bounds box = Bounds.FromMinMax(min, max);
        return new(box.Center, box.Extents + new Vector3(Widest / 2));
    }

    private static void Set(ref UIVertex vertex, Vector3 position, Color32 color, Vector2 coordinates)
    {
        vertex.Position = position;
        vertex.Normal = Vector3.UnitY;
        vertex.Color = color;
        vertex.Coordinates = coordinates;
    }
}
