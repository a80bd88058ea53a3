namespace Engine;

/// <summary>Vertices and indices on the GPU, with the layout in which shaders read them.</summary>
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

    /// <summary>Makes room and drops what was there, so that the GPU may go on reading the old content.</summary>
    public void Reserve(nint vertexBytes, nint indexBytes, uint usage)
    {
        Bind();
        GL.BindBuffer(GL.ARRAY_BUFFER, mVertices);
        if (vertexBytes > mVertexCapacity)
            mVertexCapacity = Grow(mVertexCapacity, vertexBytes, usage);
        if (indexBytes > mIndexCapacity)
            mIndexCapacity = Grow(mIndexCapacity, indexBytes, usage);
        GL.BufferData(GL.ARRAY_BUFFER, mVertexCapacity, null, usage);
        GL.BufferData(GL.ELEMENT_ARRAY_BUFFER, mIndexCapacity, null, usage);
    }

    /// <summary>After <see cref="Reserve"/>.</summary>
    public void WriteVertices<T>(nint at, ReadOnlySpan<T> data) where T : unmanaged
    {
        fixed (T* start = data)
            GL.BufferSubData(GL.ARRAY_BUFFER, at, (nint)data.Length * sizeof(T), start);
    }

    public void WriteIndices(nint at, ReadOnlySpan<int> data)
    {
        fixed (int* start = data)
            GL.BufferSubData(GL.ELEMENT_ARRAY_BUFFER, at * sizeof(int), (nint)data.Length * sizeof(int), start);
    }

    /// <summary>Says where a part of the vertices lies in the buffer; a stride of 0 takes it away.</summary>
    public void Describe(uint attribute, int components, uint type, int stride, nint at)
    {
        if (stride == 0)
        {
            GL.DisableVertexAttribArray(attribute);
            return;
        }
        GL.EnableVertexAttribArray(attribute);
        if (type == GL.INT)
            GL.VertexAttribIPointer(attribute, components, type, stride, at);
        else
            GL.VertexAttribPointer(attribute, components, type, type == GL.FLOAT ? (byte)0 : (byte)1, stride, at);
    }

    public void Draw(uint topology, int first, int count, int instances = 1)
    {
        Bind();
        GL.DrawElementsInstanced(topology, count, GL.UNSIGNED_INT, (nint)first * sizeof(int), instances);
        Gpu.CountDrawCall();
    }

    /// <summary>Several runs of triangles' indices.</summary>
    public void Draw(ReadOnlySpan<(int First, int Count)> runs)
    {
        const int MOST = 256;
        nint* offsets = stackalloc nint[MOST];
        int* counts = stackalloc int[MOST];
        Bind();
        for (int done = 0; done < runs.Length; done += MOST)
        {
            int now = Math.Min(runs.Length - done, MOST);
            for (int i = 0; i < now; i++)
                (offsets[i], counts[i]) = ((nint)runs[done + i].First * sizeof(int), runs[done + i].Count);
            GL.MultiDrawElements(GL.TRIANGLES, counts, GL.UNSIGNED_INT, offsets, now);
            Gpu.CountDrawCall();
        }
    }

    private static nint Grow(nint capacity, nint needed, uint usage) =>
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
