namespace Engine;

/// <summary>Room for a shape's triangles, for whoever draws it to fill.</summary>
public readonly ref struct DrawShape(Span<UIVertex> vertices, Span<int> indices)
{
    /// <summary>In the world's space.</summary>
    public Span<UIVertex> Vertices { get; } = vertices;
    /// <summary>Counted from the shape's first vertex.</summary>
    public Span<int> Indices { get; } = indices;
}

/// <summary>
/// The shapes of a <see cref="DrawList"/> that are made anew for each picture, such as particles. All share one buffer,
/// in the order in which they are drawn: neighbours of one material are one run of it, and one call.
/// </summary>
internal sealed class DrawShapes
{
    private UIVertex[] mVertices = [];
    private int[] mIndices = [], mOrdered = [];
    private int mVertexCount, mIndexCount, mOrderedCount;

    public DrawBuffer Buffer { get; } = new();

    public void Clear() => mVertexCount = mIndexCount = mOrderedCount = 0;

    /// <summary>The room is free for the next one, unless it is kept.</summary>
    public DrawShape Make(int vertices, int indices) => new(
        Room(ref mVertices, mVertexCount, vertices), Room(ref mIndices, mIndexCount, indices));

    /// <summary>Gives the number of its first index.</summary>
    public int Keep(in DrawShape shape)
    {
        foreach (ref int index in shape.Indices)
            index += mVertexCount;
        int first = mIndexCount;
        mVertexCount += shape.Vertices.Length;
        mIndexCount += shape.Indices.Length;
        return first;
    }

    /// <summary>Puts a shape behind those that were placed before it; gives the new number of its first index.</summary>
    public int Place(int first, int count)
    {
        mIndices.AsSpan(first, count).CopyTo(Room(ref mOrdered, mOrderedCount, count));
        mOrderedCount += count;
        return mOrderedCount - count;
    }

    /// <summary>Sends those that were placed to the GPU.</summary>
    public void Upload()
    {
        if (mOrderedCount > 0)
            Buffer.Fill(mVertices.AsSpan(0, mVertexCount), mOrdered.AsSpan(0, mOrderedCount));
    }

    private static Span<T> Room<T>(ref T[] array, int used, int count)
    {
        if (array.Length < used + count)
            Array.Resize(ref array, Math.Max(used + count, array.Length * 2));
        return array.AsSpan(used, count);
    }
}
