namespace Engine;

/// <summary>
/// A large mesh that stands still, in cells of neighbouring triangles: a camera draws those that it sees, and looks for
/// shadows only where some fall. Cells that lie side by side also follow one another, and are drawn in one call.
/// </summary>
internal sealed class MeshCells
{
    /// <summary>Triangles of a mesh that is worth it, and of its largest cell.</summary>
    private const int LARGE = 2000, LARGEST_CELL = 24;

    private MeshCells(Vector3[] corners, Color32[] colors, int[] indices)
    {
        var tree = new BoundsTree(MeshMaths.TriangleBoundsOf(corners, indices), LARGEST_CELL);
        First = indices.Length;
        Indices = new int[tree.Items.Length * 3];
        for (int i = 0; i < tree.Items.Length; i++)
            indices.AsSpan(tree.Items[i] * 3, 3).CopyTo(Indices.AsSpan(i * 3));
        All = [.. tree.Leaves.Select(leaf =>
            new Cell(leaf.First * 3, leaf.Count * 3, leaf.Box, IsClear(colors, Indices.AsSpan(leaf.First * 3, leaf.Count * 3))))];
    }

    /// <summary>The mesh's triangles once more, cell by cell.</summary>
    public int[] Indices { get; }
    /// <summary>Where they begin on the graphics card, behind the mesh's own.</summary>
    public int First { get; }
    public Cell[] All { get; }

    /// <summary>Null for a mesh that is small, that bones move, or that has several materials.</summary>
    public static MeshCells? Of(Mesh mesh)
    {
        if (mesh.SubmeshCount != 1 || mesh.BoneWeights.Length > 0)
            return null;
        int[] indices = mesh.GetTriangles(0);
        bool isLarge = indices.Length >= LARGE * 3 && mesh.GetTopology(0) == MeshTopology.Triangles;
        if (!isLarge || !MeshUpload.AreValid(indices, mesh.VertexCount))
            return null;
        return new(mesh.Positions, mesh.Colors.Length == mesh.VertexCount ? mesh.Colors : [], indices);
    }

    private static bool IsClear(Color32[] colors, ReadOnlySpan<int> indices)
    {
        if (colors.Length == 0)
            return false;
        foreach (int index in indices)
            if (colors[index].A > 0)
                return false;
        return true;
    }

    /// <summary>A run of <see cref="Indices"/>, and the box around it.</summary>
    /// <param name="IsClear">Its colours have no alpha anywhere.</param>
    public readonly record struct Cell(int First, int Count, Bounds Box, bool IsClear);
}
