using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Vertices that are written by hand and change often: interface, particles, bands. Filling it again allocates nothing
/// once it has grown. Without a window it does nothing.
/// </summary>
public sealed unsafe class DrawBuffer
{
    private static readonly (uint Attribute, int Components, uint Type, nint At)[] mLayout =
    [
        (VertexAttributes.POSITION, 3, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Position))),
        (VertexAttributes.COLOR, 4, GL.UNSIGNED_BYTE, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Color))),
        (VertexAttributes.COORDINATES, 2, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Coordinates))),
        (VertexAttributes.COORDINATES + 1, 2, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Coordinates1))),
        (VertexAttributes.NORMAL, 3, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Normal))),
        (VertexAttributes.TANGENT, 4, GL.FLOAT, Marshal.OffsetOf<UIVertex>(nameof(UIVertex.Tangent))),
    ];

    private VertexArray? mGpu;

    internal MeshTopology Topology { get; private set; }

    public void Fill(ReadOnlySpan<UIVertex> vertices, ReadOnlySpan<int> indices,
        MeshTopology topology = MeshTopology.Triangles)
    {
        Topology = topology;
        if (!Gpu.IsReady)
            return;
        if (mGpu is null or { IsLost: true })
        {
            mGpu = new VertexArray();
            foreach ((uint attribute, int components, uint type, nint at) in mLayout)
                mGpu.Describe(attribute, components, type, sizeof(UIVertex), at);
        }
        mGpu.Reserve((nint)vertices.Length * sizeof(UIVertex), (nint)indices.Length * sizeof(int), GL.STREAM_DRAW);
        mGpu.WriteVertices(0, vertices);
        mGpu.WriteIndices(0, indices);
    }

    /// <summary>Null before the first filling.</summary>
    internal VertexArray? Vertices => mGpu is { IsLost: false } ? mGpu : null;

    /// <summary>Gives the memory back at once; without it the garbage collector does so later.</summary>
    public void Free()
    {
        mGpu?.Free();
        mGpu = null;
    }
}
