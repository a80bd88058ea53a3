using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The mesh of one graphic in the element's own space, and what the canvas last made of it: with that it tells whether
/// anything must be done.
/// </summary>
internal sealed class GraphicMesh
{
    private UIVertex[] mVertices = [];
    private int[] mIndices = [];
    private int mVertexCount, mIndexCount;

    public ReadOnlySpan<UIVertex> Vertices => mVertices.AsSpan(0, mVertexCount);
    public ReadOnlySpan<int> Indices => mIndices.AsSpan(0, mIndexCount);
    /// <summary>The rectangle's size for which it was built.</summary>
    public Vector2 Size { get; private set; }

    /// <summary>Of the canvas's vertices in which this one has its place.</summary>
    public int Generation;
    /// <summary>Where its vertices begin among the canvas's, and for how many there is room.</summary>
    public int Start, Room;
    public int TransformVersion;
    /// <summary>From the element's own space to the canvas's pixels.</summary>
    public Matrix4x4 Place;
    public Color Tint;
    public Rect Clip;
    public Rect Bounds;
    public bool IsShown;
    /// <summary>The next one in the same drawing call; -1 at its end.</summary>
    public int Next;

    public void Take(VertexBuilder builder, Vector2 size)
    {
        Size = size;
        Copy(builder.Vertices, ref mVertices, out mVertexCount);
        Copy(builder.Indices, ref mIndices, out mIndexCount);
    }

    /// <summary>Pixels for one unit.</summary>
    public float Scale => new Vector2(Place.M11, Place.M12).Length();

    private static void Copy<T>(List<T> from, ref T[] to, out int count)
    {
        count = from.Count;
        if (to.Length < count)
            to = new T[(int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)count)];
        CollectionsMarshal.AsSpan(from).CopyTo(to);
    }
}
