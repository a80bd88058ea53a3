namespace Engine;

/// <summary>A point of a band. <see cref="Progress"/> is its position along the band, from 0 (start) to 1 (end).</summary>
internal record struct BandPoint(Vector3 Position, float Progress);

/// <summary>The width and the colour of a band at its start and at its end.</summary>
internal readonly record struct BandStyle(float StartWidth, float EndWidth, Color StartColor, Color EndColor)
{
    public float MaxWidth => Math.Max(StartWidth, EndWidth);

    /// <summary>
    /// Builds a strip of triangles through the points, turned towards the camera. Each point has two vertices, one on
    /// each side of the band.
    /// </summary>
    public DrawShape CreateStrip(ReadOnlySpan<BandPoint> points, Camera camera, DrawList list)
    {
        int count = points.Length;
        Vector3 cameraPosition = camera.Transform.Position;
        DrawShape shape = list.AllocateShape(count * 2, (count - 1) * 6);
        Span<UIVertex> vertices = shape.Vertices;
        for (int i = 0; i < count; i++)
        {
            (Vector3 position, float progress) = points[i];
            int previous = Math.Max(i - 1, 0), next = Math.Min(i + 1, count - 1);
            Vector3 direction = points[next].Position - points[previous].Position;
            // The band extends to both sides of the point, at a right angle to its direction and to the view.
            Vector3 side = Vector3.Cross(direction, cameraPosition - position);
            float length = side.Length();
            if (length > 1e-6f)
                side *= (StartWidth + (EndWidth - StartWidth) * progress) / 2 / length;
            Color32 color = Color.Lerp(StartColor, EndColor, progress);
            SetVertex(ref vertices[i * 2], position - side, color, new(progress, 0));
            SetVertex(ref vertices[i * 2 + 1], position + side, color, new(progress, 1));
        }
        for (int i = 0; i + 1 < count; i++)
        {
            int corner = i * 2;
            ReadOnlySpan<int> quad = [corner, corner + 1, corner + 3, corner, corner + 3, corner + 2];
            quad.CopyTo(shape.Indices[(i * 6)..]);
        }
        return shape;
    }

    public Bounds GetBounds(ReadOnlySpan<BandPoint> points)
    {
        Vector3 min = points[0].Position, max = min;
        foreach (BandPoint point in points)
        {
            min = Vector3.Min(min, point.Position);
            max = Vector3.Max(max, point.Position);
        }
        Bounds box = Bounds.FromMinMax(min, max);
        return new(box.Center, box.Extents + new Vector3(MaxWidth / 2));
    }

    private static void SetVertex(ref UIVertex vertex, Vector3 position, Color32 color, Vector2 coordinates)
    {
        vertex.Position = position;
        vertex.Normal = Vector3.UnitY;
        vertex.Color = color;
        vertex.Coordinates = coordinates;
    }
}
