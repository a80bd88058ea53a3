using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Collects the vertices and triangles of one element.</summary>
public sealed class VertexBuilder
{
    public List<UIVertex> Vertices { get; } = [];
    public List<int> Indices { get; } = [];

    public void AddTriangle(int a, int b, int c)
    {
        Indices.Add(a);
        Indices.Add(b);
        Indices.Add(c);
    }

    /// <summary>Adds a rectangle as two triangles. Its four corners are in clockwise order.</summary>
    public void AddQuad(ReadOnlySpan<UIVertex> corners)
    {
        int start = Vertices.Count;
        Vertices.AddRange(corners[..4]);
        AddTriangle(start, start + 1, start + 2);
        AddTriangle(start + 2, start + 3, start);
    }

    public void AddQuad(Rect area, Rect coordinates, Color32 color)
    {
        var vertex = new UIVertex { Color = color, Normal = -Vector3.UnitZ, Tangent = new Vector4(1, 0, 0, -1) };
        Span<UIVertex> corners = [vertex, vertex, vertex, vertex];
        corners[0].Position = new Vector3(area.XMin, area.YMin, 0);
        corners[0].Coordinates = new Vector2(coordinates.XMin, coordinates.YMin);
        corners[1].Position = new Vector3(area.XMin, area.YMax, 0);
        corners[1].Coordinates = new Vector2(coordinates.XMin, coordinates.YMax);
        corners[2].Position = new Vector3(area.XMax, area.YMax, 0);
        corners[2].Coordinates = new Vector2(coordinates.XMax, coordinates.YMax);
        corners[3].Position = new Vector3(area.XMax, area.YMin, 0);
        corners[3].Coordinates = new Vector2(coordinates.XMax, coordinates.YMin);
        AddQuad(corners);
    }

    /// <summary>
    /// Cuts off all quads at the edges of a rectangle. The quads must not be rotated. Quads that are completely outside
    /// stay in the list, but have no area.
    /// </summary>
    public void ClipQuads(Rect window)
    {
        Vector2 min = new(window.XMin, window.YMin), max = new(window.XMax, window.YMax);
        Span<UIVertex> vertices = CollectionsMarshal.AsSpan(Vertices);
        for (int i = 0; i + 4 <= vertices.Length; i += 4)
        {
            // The first and the third corner are opposite each other.
            UIVertex start = vertices[i], end = vertices[i + 2];
            Vector2 from = start.Position.AsVector2(), size = end.Position.AsVector2() - from;
            bool hasArea = size.X != 0 && size.Y != 0;
            foreach (ref UIVertex corner in vertices.Slice(i, 4))
            {
                Vector2 position = Vector2.Clamp(corner.Position.AsVector2(), min, max);
                corner.Position = new Vector3(position, corner.Position.Z);
                // Cut off the same part of the texture.
                if (hasArea)
                    corner.Coordinates = start.Coordinates + (end.Coordinates - start.Coordinates) * (position - from) / size;
            }
        }
    }

    /// <summary>
    /// Copies the vertices of all triangles into a list, three for each triangle. Effects that change single triangles
    /// use it.
    /// </summary>
    public void GetTriangleStream(List<UIVertex> into)
    {
        into.Clear();
        foreach (int index in Indices)
            into.Add(Vertices[index]);
    }

    /// <summary>Replaces the whole mesh. Every three vertices of the list are a triangle.</summary>
    public void SetTriangleStream(List<UIVertex> vertices)
    {
        Clear();
        Vertices.AddRange(vertices);
        for (int i = 0; i < vertices.Count; i++)
            Indices.Add(i);
    }

    public void Clear()
    {
        Vertices.Clear();
        Indices.Clear();
    }
}
