namespace Engine;

/// <summary>
/// A large mesh that stands still, in cells of neighbouring triangles: a camera draws those that it sees, and looks for
/// shadows only where some fall. Cells that lie side by side also follow one another, and are drawn in one call.
/// </summary>
internal sealed class MeshCells
{
    /// <summary>
    /// Triangles of a mesh that is worth it, of one that is because some of its colours have no alpha, and of its largest cell.
    /// </summary>
    private const int LARGE = 2000, LARGE_AND_CLEAR = 400, LARGEST_CELL = 24;

    private MeshCells(Vector3[] corners, Color32[] colors, int[] indices)
    {
        First = indices.Length;
        // Clear ones have cells of their own.
        ILookup<bool, int[]> triangles = indices.Chunk(3).ToLookup(triangle => IsClear(colors, triangle));
        int[] clear = [.. triangles[true].SelectMany(triangle => triangle)];
        int[] others = [.. triangles[false].SelectMany(triangle => triangle)];
        var all = new List<Cell>();
        Indices = [.. Sort(corners, others, 0, isClear: false, all), .. Sort(corners, clear, others.Length, isClear: true, all)];
        All = [.. all];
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
        Color32[] colors = mesh.Colors.Length == mesh.VertexCount ? mesh.Colors : [];
        int least = Array.Exists(colors, color => color.A == 0) ? LARGE_AND_CLEAR : LARGE;
        bool isLarge = indices.Length >= least * 3 && mesh.GetTopology(0) == MeshTopology.Triangles;
        return isLarge && MeshUpload.AreValid(indices, mesh.VertexCount) ? new(mesh.Positions, colors, indices) : null;
    }

    private static int[] Sort(Vector3[] corners, int[] indices, int first, bool isClear, List<Cell> cells)
    {
        if (indices.Length == 0)
            return [];
        var tree = new BoundsTree(MeshMaths.TriangleBoundsOf(corners, indices), LARGEST_CELL);
        cells.AddRange(tree.Leaves.Select(leaf => new Cell(first + leaf.First * 3, leaf.Count * 3, leaf.Box, isClear)));
        int[] sorted = new int[indices.Length];
        for (int i = 0; i < tree.Items.Length; i++)
            indices.AsSpan(tree.Items[i] * 3, 3).CopyTo(sorted.AsSpan(i * 3));
        return sorted;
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
