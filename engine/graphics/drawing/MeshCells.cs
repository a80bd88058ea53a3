namespace Engine;

/// <summary>
/// A large mesh that doesn't move, divided into cells of neighbouring triangles. A camera draws only the cells in view,
/// and computes shadows only in cells on which shadows may fall. Neighbouring cells are also neighbours in memory, so
/// they can be drawn in one call.
/// </summary>
internal sealed class MeshCells
{
    /// <summary>
    /// A mesh with at least <see cref="MIN_TRIANGLES"/> triangles is divided into cells. If some of its colours have an alpha
    /// of 0, <see cref="MIN_TRIANGLES_WITH_ZERO_ALPHA"/> triangles are enough. A cell has at most <see cref="MAX_CELL_TRIANGLES"/>.
    /// </summary>
    private const int MIN_TRIANGLES = 2000, MIN_TRIANGLES_WITH_ZERO_ALPHA = 400, MAX_CELL_TRIANGLES = 24;

    private MeshCells(Vector3[] positions, Color32[] colors, int[] indices)
    {
        FirstIndex = indices.Length;
        // Triangles whose colours have an alpha of 0 get their own cells.
        ILookup<bool, int[]> triangles = indices.Chunk(3).ToLookup(triangle => HasOnlyZeroAlpha(colors, triangle));
        int[] withZeroAlpha = [.. triangles[true].SelectMany(triangle => triangle)];
        int[] others = [.. triangles[false].SelectMany(triangle => triangle)];
        var cells = new List<Cell>();
        int[] sortedOthers = SortIntoCells(positions, others, first: 0, hasZeroAlpha: false, cells);
        int[] sortedWithZeroAlpha = SortIntoCells(positions, withZeroAlpha, first: others.Length, hasZeroAlpha: true, cells);
        Indices = [.. sortedOthers, .. sortedWithZeroAlpha];
        Cells = [.. cells];
    }

    /// <summary>The indices of the mesh's triangles, sorted by cell.</summary>
    public int[] Indices { get; }
    /// <summary>The position of these indices in the GPU's index buffer, after the mesh's own indices.</summary>
    public int FirstIndex { get; }
    public Cell[] Cells { get; }

    /// <summary>
    /// Divides a mesh into cells. Returns null if the mesh is small, has bones, or has several submeshes.
    /// </summary>
    public static MeshCells? TryCreate(Mesh mesh)
    {
        if (mesh.SubmeshCount != 1 || mesh.BoneWeights.Length > 0)
            return null;
        int[] indices = mesh.GetTriangles(0);
        Color32[] colors = mesh.Colors.Length == mesh.VertexCount ? mesh.Colors : [];
        // An alpha of 0 can mean that the sun never shines on a vertex. Cells with only such vertices need no shadows, so the
        // division saves time even for a smaller mesh.
        int minTriangles = Array.Exists(colors, color => color.A == 0) ? MIN_TRIANGLES_WITH_ZERO_ALPHA : MIN_TRIANGLES;
        if (indices.Length < minTriangles * 3 || mesh.GetTopology(0) != MeshTopology.Triangles)
            return null;
        return MeshUpload.AreIndicesValid(indices, mesh.VertexCount) ? new(mesh.Positions, colors, indices) : null;
    }

    /// <summary>
    /// Divides triangles into cells, which are added to the list. Returns the triangles' indices sorted by cell.
    /// </summary>
    /// <param name="first">The position that the first sorted index will have in <see cref="Indices"/>.</param>
    private static int[] SortIntoCells(Vector3[] positions, int[] indices, int first, bool hasZeroAlpha, List<Cell> cells)
    {
        if (indices.Length == 0)
            return [];
        var tree = new BoundsTree(MeshMaths.GetTriangleBounds(positions, indices), MAX_CELL_TRIANGLES);
        // Each leaf of the tree becomes a cell.
        cells.AddRange(tree.Leaves.Select(leaf => new Cell(first + leaf.First * 3, leaf.Count * 3, leaf.Box, hasZeroAlpha)));
        int[] sorted = new int[indices.Length];
        for (int i = 0; i < tree.Items.Length; i++)
            indices.AsSpan(tree.Items[i] * 3, 3).CopyTo(sorted.AsSpan(i * 3));
        return sorted;
    }

    private static bool HasOnlyZeroAlpha(Color32[] colors, ReadOnlySpan<int> indices)
    {
        if (colors.Length == 0)
            return false;
        foreach (int index in indices)
            if (colors[index].A > 0)
                return false;
        return true;
    }

    /// <summary>A range of <see cref="Indices"/>, and the box around its triangles.</summary>
    /// <param name="HasOnlyZeroAlpha">
    /// True if all colours in the cell have an alpha of 0. Some shaders store there how much sun reaches a vertex.
    /// </param>
    public readonly record struct Cell(int FirstIndex, int Count, Bounds Box, bool HasOnlyZeroAlpha);
}
