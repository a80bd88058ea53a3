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

    /// <summary>
    /// Four corners in the order of the clock, as two triangles: first to third, and third back to first.
    /// </summary>
    public void AddQuad(ReadOnlySpan<UIVertex> corners)
    {
        int start = Vertices.Count;
        Vertices.AddRange(corners[..4]);
        AddTriangle(start, start + 1, start + 2);
        AddTriangle(start + 2, start + 3, start);
    }

    public void AddQuad(Rect place, Rect coordinates, Color32 color)
    {
        var vertex = new UIVertex { Color = color, Normal = -Vector3.UnitZ, Tangent = new Vector4(1, 0, 0, -1) };
        Span<UIVertex> corners = [vertex, vertex, vertex, vertex];
        corners[0].Position = new Vector3(place.XMin, place.YMin, 0);
        corners[0].Coordinates = new Vector2(coordinates.XMin, coordinates.YMin);
        corners[1].Position = new Vector3(place.XMin, place.YMax, 0);
        corners[1].Coordinates = new Vector2(coordinates.XMin, coordinates.YMax);
        corners[2].Position = new Vector3(place.XMax, place.YMax, 0);
        corners[2].Coordinates = new Vector2(coordinates.XMax, coordinates.YMax);
        corners[3].Position = new Vector3(place.XMax, place.YMin, 0);
        corners[3].Coordinates = new Vector2(coordinates.XMax, coordinates.YMin);
        AddQuad(corners);
    }

    /// <summary>The vertices of all triangles, three each: for effects that see to every triangle by itself.</summary>
    public void GetTriangleStream(List<UIVertex> into)
    {
        into.Clear();
        foreach (int index in Indices)
            into.Add(Vertices[index]);
    }

    /// <summary>Replaces everything by triangles of three vertices each.</summary>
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
