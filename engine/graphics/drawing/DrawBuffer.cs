using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A buffer for vertices that change often, such as those of the user interface, particles and trails. It can be filled
/// in every frame without work for the garbage collector. Without a window, the buffer does nothing.
/// </summary>
public sealed unsafe class DrawBuffer
{
    private static readonly (uint Attribute, int Components, uint Type, nint Offset)[] mLayout =
    [
        (VertexAttributes.POSITION, 3, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Position))),
        (VertexAttributes.COLOR, 4, GL.UNSIGNED_BYTE, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Color))),
        (VertexAttributes.COORDINATES, 2, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Coordinates))),
        (VertexAttributes.COORDINATES + 1, 2, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Coordinates1))),
        (VertexAttributes.NORMAL, 3, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Normal))),
        (VertexAttributes.TANGENT, 4, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Tangent))),
    ];

    private VertexArray? mVertexArray;

    internal MeshTopology Topology { get; private set; }

    public void Fill(ReadOnlySpan<UIVertex> vertices, ReadOnlySpan<int> indices,
        MeshTopology topology = MeshTopology.Triangles)
    {
        Topology = topology;
        if (!Gpu.IsReady)
            return;
        if (mVertexArray is null or { IsLost: true })
        {
            mVertexArray = new VertexArray();
            foreach ((uint attribute, int components, uint type, nint offset) in mLayout)
                mVertexArray.SetAttribute(attribute, components, type, sizeof(UIVertex), offset);
        }
        mVertexArray.Reserve((nint)vertices.Length * sizeof(UIVertex), (nint)indices.Length * sizeof(int), GL.STREAM_DRAW);
        mVertexArray.WriteVertices(0, vertices);
        mVertexArray.WriteIndices(0, indices);
    }

    /// <summary>The vertices on the GPU. Null if the buffer wasn't filled since the window was opened.</summary>
    internal VertexArray? Vertices => mVertexArray is { IsLost: false } ? mVertexArray : null;

    /// <summary>Frees the GPU memory at once. Otherwise the garbage collector does so later.</summary>
    public void Free()
    {
        mVertexArray?.Free();
        mVertexArray = null;
    }
}
