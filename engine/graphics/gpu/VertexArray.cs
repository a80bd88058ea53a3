namespace Engine;

/// <summary>Vertices and indices on the GPU, and the layout in which shaders read them.</summary>
internal sealed unsafe class VertexArray : GpuResource
{
    private readonly uint mName, mVertices, mIndices;
    private nint mVertexCapacity, mIndexCapacity;

    public VertexArray()
    {
        uint name;
        uint* buffers = stackalloc uint[2];
        GL.GenVertexArrays(1, &name);
        GL.GenBuffers(2, buffers);
        (mName, mVertices, mIndices) = (name, buffers[0], buffers[1]);
        Gpu.BindVertexArray(mName);
        GL.BindBuffer(GL.ARRAY_BUFFER, mVertices);
        GL.BindBuffer(GL.ELEMENT_ARRAY_BUFFER, mIndices);
    }

    public void Bind() => Gpu.BindVertexArray(mName);

    /// <summary>Allocates memory for new content. The GPU may still read the old content in the meantime.</summary>
    public void Reserve(nint vertexBytes, nint indexBytes, uint usage)
    {
        Bind();
        GL.BindBuffer(GL.ARRAY_BUFFER, mVertices);
        if (vertexBytes > mVertexCapacity)
            mVertexCapacity = GetNewCapacity(mVertexCapacity, vertexBytes, usage);
        if (indexBytes > mIndexCapacity)
            mIndexCapacity = GetNewCapacity(mIndexCapacity, indexBytes, usage);
        GL.BufferData(GL.ARRAY_BUFFER, mVertexCapacity, null, usage);
        GL.BufferData(GL.ELEMENT_ARRAY_BUFFER, mIndexCapacity, null, usage);
    }

    /// <summary>Writes vertices into the memory that <see cref="Reserve"/> allocated.</summary>
    public void WriteVertices<T>(nint offset, ReadOnlySpan<T> data) where T : unmanaged
    {
        fixed (T* start = data)
            GL.BufferSubData(GL.ARRAY_BUFFER, offset, (nint)data.Length * sizeof(T), start);
    }

    public void WriteIndices(nint offset, ReadOnlySpan<int> data)
    {
        fixed (int* start = data)
            GL.BufferSubData(GL.ELEMENT_ARRAY_BUFFER, offset * sizeof(int), (nint)data.Length * sizeof(int), start);
    }

    /// <summary>
    /// Sets the position and format of a vertex attribute in the buffer. A stride of 0 removes the attribute.
    /// </summary>
    public void SetAttribute(uint attribute, int components, uint type, int stride, nint offset)
    {
        if (stride == 0)
        {
            GL.DisableVertexAttribArray(attribute);
            return;
        }
        GL.EnableVertexAttribArray(attribute);
        if (type == GL.INT)
        {
            GL.VertexAttribIPointer(attribute, components, type, stride, offset);
            return;
        }
        // Shaders read bytes, such as those of colours, as numbers from 0 to 1.
        byte isNormalized = type == GL.FLOAT ? (byte)0 : (byte)1;
        GL.VertexAttribPointer(attribute, components, type, isNormalized, stride, offset);
    }

    public void Draw(uint topology, int first, int count, int instances = 1)
    {
        Bind();
        GL.DrawElementsInstanced(topology, count, GL.UNSIGNED_INT, (nint)first * sizeof(int), instances);
        Gpu.CountDrawCall();
    }

    /// <summary>Draws several ranges of indices as triangles.</summary>
    public void Draw(ReadOnlySpan<(int First, int Count)> ranges)
    {
        const int MAX_RANGES = 256;
        nint* offsets = stackalloc nint[MAX_RANGES];
        int* counts = stackalloc int[MAX_RANGES];
        Bind();
        for (int done = 0; done < ranges.Length; done += MAX_RANGES)
        {
            int rangeCount = Math.Min(ranges.Length - done, MAX_RANGES);
            for (int i = 0; i < rangeCount; i++)
                (offsets[i], counts[i]) = ((nint)ranges[done + i].First * sizeof(int), ranges[done + i].Count);
            GL.MultiDrawElements(GL.TRIANGLES, counts, GL.UNSIGNED_INT, offsets, rangeCount);
            Gpu.CountDrawCall();
        }
    }

    /// <summary>Returns exactly what is needed for data that never changes, and a reserve for other data.</summary>
    private static nint GetNewCapacity(nint capacity, nint needed, uint usage) =>
        usage == GL.STATIC_DRAW ? needed : Math.Max(needed, capacity * 3 / 2);

    protected override void Delete()
    {
        uint name = mName;
        uint* buffers = stackalloc uint[2] { mVertices, mIndices };
        Gpu.ForgetVertexArray(name);
        GL.DeleteVertexArrays(1, &name);
        GL.DeleteBuffers(2, buffers);
    }
}
