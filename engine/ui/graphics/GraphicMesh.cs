using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The mesh of one graphic in local coordinates, and the position, colour and mask with which the canvas last drew it.
/// The canvas compares these with the current values to find out what has changed.
/// </summary>
internal sealed class GraphicMesh
{
    private UIVertex[] mVertices = [];
    private int[] mIndices = [];
    private int mVertexCount, mIndexCount;

    public ReadOnlySpan<UIVertex> Vertices => mVertices.AsSpan(0, mVertexCount);
    public ReadOnlySpan<int> Indices => mIndices.AsSpan(0, mIndexCount);
    /// <summary>The size of the rectangle for which the mesh was built.</summary>
    public Vector2 Size { get; private set; }

    /// <summary>
    /// The <see cref="CanvasBatches.Generation"/> for which <see cref="FirstVertex"/> and
    /// <see cref="ReservedVertices"/> are valid.
    /// </summary>
    public int Generation;
    /// <summary>
    /// The index of the first vertex in the canvas's vertex array, and the number of vertices that are reserved there.
    /// </summary>
    public int FirstVertex, ReservedVertices;
    public int TransformVersion;
    /// <summary>Converts from local coordinates to pixels of the canvas.</summary>
    public Matrix4x4 ToPixels;
    public Color Tint;
    public Rect Clip;
    public Rect Bounds;
    public bool IsShown;
    /// <summary>The index of the next graphic in the same draw call; -1 for the last one.</summary>
    public int NextInBatch;

    public void CopyFrom(VertexBuilder builder, Vector2 size)
    {
        Size = size;
        Copy(builder.Vertices, ref mVertices, out mVertexCount);
        Copy(builder.Indices, ref mIndices, out mIndexCount);
    }

    /// <summary>The scale in which the graphic is drawn, in pixels per unit of the interface.</summary>
    public float Scale => new Vector2(ToPixels.M11, ToPixels.M12).Length();

    private static void Copy<T>(List<T> from, ref T[] to, out int count)
    {
        count = from.Count;
        if (to.Length < count)
            to = new T[(int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)count)];
        CollectionsMarshal.AsSpan(from).CopyTo(to);
    }
}
