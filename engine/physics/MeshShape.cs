namespace Engine;

/// <summary>The triangles of a mesh, sorted by place. Many colliders can share them.</summary>
internal sealed class MeshShape
{
    public static readonly MeshShape None = new([], []);

    private readonly Vector3[] mPositions;
    private readonly int[] mIndices;

    private MeshShape(Vector3[] positions, int[] indices)
    {
        mPositions = positions;
        mIndices = indices;
        Tree = new(MeshMaths.TriangleBoundsOf(positions, indices));
    }

    public BoundsTree Tree { get; }

    public (Vector3 A, Vector3 B, Vector3 C) this[int triangle]
    {
        get
        {
            ReadOnlySpan<int> corners = mIndices.AsSpan(triangle * 3, 3);
            return (mPositions[corners[0]], mPositions[corners[1]], mPositions[corners[2]]);
        }
    }

    /// <summary>Sorts them on another thread: the ground of a valley takes longer than a frame.</summary>
    public static Task<MeshShape> Sort(Mesh mesh)
    {
        Vector3[] positions = mesh.Positions;
        int[][] submeshes = [.. Enumerable.Range(0, mesh.SubmeshCount)
            .Where(submesh => mesh.GetTopology(submesh) == MeshTopology.Triangles)
            .Select(mesh.GetTriangles)];
        return Task.Run(() => new MeshShape(positions, [.. submeshes.SelectMany(indices => indices)]));
    }
}
