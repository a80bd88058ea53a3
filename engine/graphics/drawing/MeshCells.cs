namespace Engine;

/// <summary>
/// A large mesh that stands still, in cells of neighbouring triangles: a camera draws those that it sees, and looks for
/// shadows only where some fall. Cells that lie side by side also follow one another, and are drawn in one call.
/// </summary>
internal sealed class MeshCells
{
    /// <summary>Triangles of a mesh that is worth it, and of its largest cell.</summary>
    private const int LARGE = 2000, LARGEST_CELL = 48;

    private readonly Vector3[] mCorners;
    private readonly int[] mTriangles;
    private readonly float[] mPlaces;

    private MeshCells(Vector3[] corners, int[] indices)
    {
        int count = indices.Length / 3;
        (mCorners, Indices, First) = (corners, indices, indices.Length);
        (mTriangles, mPlaces) = (new int[count], new float[count]);
        for (int i = 0; i < count; i++)
            mTriangles[i] = i;
        Split(0, count);
        Indices = new int[count * 3];
        for (int i = 0; i < count; i++)
            indices.AsSpan(mTriangles[i] * 3, 3).CopyTo(Indices.AsSpan(i * 3));
    }

    /// <summary>The mesh's triangles once more, cell by cell.</summary>
    public int[] Indices { get; }
    /// <summary>Where they begin on the graphics card, behind the mesh's own.</summary>
    public int First { get; }
    public List<Cell> All { get; } = [];

    /// <summary>Null for a mesh that is small, that bones or the game move, or that has several materials.</summary>
    public static MeshCells? Of(Mesh mesh)
    {
        if (mesh.SubmeshCount != 1 || mesh.IsDynamic || mesh.BoneWeights.Length > 0)
            return null;
        int[] indices = mesh.GetTriangles(0);
        bool isLarge = indices.Length >= LARGE * 3 && mesh.GetTopology(0) == MeshTopology.Triangles;
        return isLarge && MeshUpload.AreValid(indices, mesh.VertexCount) ? new(mesh.Positions, indices) : null;
    }

    /// <summary>Halves a run of triangles across its longer side, until the halves are small.</summary>
    private void Split(int first, int count)
    {
        Bounds box = BoxOf(first);
        for (int i = first + 1; i < first + count; i++)
            box = box.Union(BoxOf(i));
        if (count <= LARGEST_CELL)
        {
            All.Add(new(first * 3, count * 3, box));
            return;
        }
        Vector3 size = box.Extents;
        int axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Z >= size.Y ? 2 : 1;
        for (int i = first; i < first + count; i++)
            mPlaces[i] = BoxOf(i).Center[axis];
        Array.Sort(mPlaces, mTriangles, first, count);
        Split(first, count / 2);
        Split(first + count / 2, count - count / 2);
    }

    private Bounds BoxOf(int place)
    {
        ReadOnlySpan<int> corners = Indices.AsSpan(mTriangles[place] * 3, 3);
        (Vector3 a, Vector3 b, Vector3 c) = (mCorners[corners[0]], mCorners[corners[1]], mCorners[corners[2]]);
        return Bounds.FromMinMax(Vector3.Min(a, Vector3.Min(b, c)), Vector3.Max(a, Vector3.Max(b, c)));
    }

    /// <summary>A run of <see cref="Indices"/>, and the box around it.</summary>
    public readonly record struct Cell(int First, int Count, Bounds Box);
}
