namespace Engine;

/// <summary>Room for the vertices of effects, which one after another write into it and hand it to the GPU.</summary>
internal static class EffectMesh
{
    private static UIVertex[] mVertices = [];
    private static int[] mIndices = [], mQuads = [];

    public static Span<UIVertex> Vertices(int count) => Room(ref mVertices, count);
    public static Span<int> Indices(int count) => Room(ref mIndices, count);

    /// <summary>Two triangles for every four vertices, which go round clockwise.</summary>
    public static ReadOnlySpan<int> Quads(int count)
    {
        int known = mQuads.Length;
        Span<int> quads = Room(ref mQuads, count * 6);
        if (mQuads.Length == known)
            return quads;
        for (int i = 0; i + 5 < mQuads.Length; i += 6)
        {
            int corner = i / 6 * 4;
            (mQuads[i], mQuads[i + 1], mQuads[i + 2]) = (corner, corner + 1, corner + 2);
            (mQuads[i + 3], mQuads[i + 4], mQuads[i + 5]) = (corner, corner + 2, corner + 3);
        }
        return quads;
    }

    private static Span<T> Room<T>(ref T[] array, int count)
    {
        if (array.Length < count)
            array = new T[Math.Max(count, array.Length * 2)];
        return array.AsSpan(0, count);
    }
}
