namespace Engine;

/// <summary>Memory for the triangles of a shape, to be filled by the renderer that draws it.</summary>
public readonly ref struct DrawShape(Span<UIVertex> vertices, Span<int> indices)
{
    /// <summary>The vertices in world space.</summary>
    public Span<UIVertex> Vertices { get; } = vertices;
    /// <summary>The corners of the triangles, as indices that start at 0 for the shape's first vertex.</summary>
    public Span<int> Indices { get; } = indices;
}

/// <summary>
/// The shapes in a <see cref="DrawList"/> that are built again for each frame, such as particles. All share one buffer
/// and are stored in the order of drawing, so that consecutive shapes with the same material need only one draw call.
/// </summary>
internal sealed class DrawShapes
{
    private UIVertex[] mVertices = [];
    private int[] mIndices = [], mOrderedIndices = [];
    private int mVertexCount, mIndexCount, mOrderedCount;

    public DrawBuffer Buffer { get; } = new();

    public void Clear() => mVertexCount = mIndexCount = mOrderedCount = 0;

    /// <summary>
    /// Returns memory for a shape. The next call returns the same memory, unless <see cref="AddShape"/> is called before.
    /// </summary>
    public DrawShape Allocate(int vertices, int indices) => new(
        Reserve(ref mVertices, mVertexCount, vertices), Reserve(ref mIndices, mIndexCount, indices));

    /// <summary>Keeps a shape that was filled, and returns the position of its first index.</summary>
    public int AddShape(in DrawShape shape)
    {
        // The indices of the shape start at 0. Its vertices follow those of the earlier shapes.
        foreach (ref int index in shape.Indices)
            index += mVertexCount;
        int first = mIndexCount;
        mVertexCount += shape.Vertices.Length;
        mIndexCount += shape.Indices.Length;
        return first;
    }

    /// <summary>
    /// Appends the indices of a shape to those that <see cref="Upload"/> sends to the GPU. The caller must add the
    /// shapes in the order in which they will be drawn.
    /// </summary>
    /// <param name="first">The position that <see cref="AddShape"/> has returned for the shape.</param>
    /// <param name="count">The number of the shape's indices.</param>
    /// <returns>The position of the shape's first index in the buffer on the GPU.</returns>
    public int AppendInOrder(int first, int count)
    {
        mIndices.AsSpan(first, count).CopyTo(Reserve(ref mOrderedIndices, mOrderedCount, count));
        mOrderedCount += count;
        return mOrderedCount - count;
    }

    /// <summary>
    /// Sends the shapes to the GPU. Only shapes that were added with <see cref="AppendInOrder"/> can be drawn
    /// afterwards.
    /// </summary>
    public void Upload()
    {
        if (mOrderedCount > 0)
            Buffer.Fill(mVertices.AsSpan(0, mVertexCount), mOrderedIndices.AsSpan(0, mOrderedCount));
    }

    private static Span<T> Reserve<T>(ref T[] array, int used, int count)
    {
        if (array.Length < used + count)
            Array.Resize(ref array, Math.Max(used + count, array.Length * 2));
        return array.AsSpan(used, count);
    }
}
