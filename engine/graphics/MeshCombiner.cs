namespace Engine;

/// <summary>One mesh to join into another; see <see cref="Mesh.Combine"/>.</summary>
public record struct CombineEntry(Mesh Mesh, int Submesh, Matrix4x4 Transform);

/// <summary>
/// Joins the vertices, bones and triangles of several meshes. A mesh that comes submesh by submesh gives its vertices and
/// its bones once, so that who joins models lists the bones of each once. One that begins anew is another model of the
/// same kind, such as a second sword, and has bones of its own.
/// </summary>
internal sealed class MeshCombiner
{
    /// <summary>The vertices of one mesh, and where they go.</summary>
    private readonly record struct Run(Mesh Mesh, Matrix4x4 Transform, int FirstVertex, int FirstBone);

    private readonly List<Run> mRuns = [];
    private readonly List<(int[] Indices, MeshTopology Topology)> mSubmeshes = [];
    private readonly List<(Task<MeshLevels?>? Levels, int Submesh, int FirstVertex)> mLevels = [];
    private readonly List<Matrix4x4> mBindPoses = [];
    private readonly int mVertexCount;

    public MeshCombiner(IReadOnlyList<CombineEntry> entries, bool useTransforms)
    {
        CombineEntry last = default;
        int firstBone = 0;
        foreach (CombineEntry entry in entries)
        {
            if (entry.Mesh == null)
                continue;
            Matrix4x4 transform = useTransforms ? entry.Transform : Matrix4x4.Identity;
            bool isNext = ReferenceEquals(entry.Mesh, last.Mesh) && entry.Submesh > last.Submesh;
            if (!isNext)
            {
                firstBone = mBindPoses.Count;
                mBindPoses.AddRange(entry.Mesh.BindPoses);
            }
            if (!isNext || transform != last.Transform)
            {
                mRuns.Add(new Run(entry.Mesh, transform, mVertexCount, firstBone));
                mVertexCount += entry.Mesh.VertexCount;
            }
            last = new(entry.Mesh, entry.Submesh, transform);
            AddSubmesh(entry, mRuns[^1].FirstVertex, transform.GetDeterminant() < 0);
            mLevels.Add((transform.IsIdentity ? entry.Mesh.ComingLevels : null, entry.Submesh, mRuns[^1].FirstVertex));
        }
    }

    public void WriteTo(Mesh mesh, bool mergeSubmeshes)
    {
        Vector3[] positions = Join(static m => m.Positions, Vector3.Zero), normals = Join(static m => m.Normals, Vector3.Zero);
        Vector4[] tangents = Join(static m => m.Tangents, new Vector4(1, 0, 0, 1));
        Color32[] colors = Join(static m => m.Colors, new Color32(255, 255, 255));
        BoneWeight[] weights = Join(static m => m.BoneWeights, new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0));
        Vector2[][] coordinates =
        [
            Join(static m => m.GetCoordinates(0), Vector2.Zero), Join(static m => m.GetCoordinates(1), Vector2.Zero),
            Join(static m => m.GetCoordinates(2), Vector2.Zero), Join(static m => m.GetCoordinates(3), Vector2.Zero),
        ];
        foreach (Run run in mRuns)
        {
            if (!run.Transform.IsIdentity)
                Move(run, positions, normals, tangents);
            foreach (ref BoneWeight w in Of(run, weights))
            {
                w.Bone0 += run.FirstBone;
                w.Bone1 += run.FirstBone;
                w.Bone2 += run.FirstBone;
                w.Bone3 += run.FirstBone;
            }
        }

        // Not before everything has been read: the mesh may be one of those that are joined.
        mesh.Clear();
        (mesh.Positions, mesh.Normals, mesh.Tangents, mesh.Colors) = (positions, normals, tangents, colors);
        (mesh.BoneWeights, mesh.BindPoses) = (weights, [.. mBindPoses]);
        for (int i = 0; i < coordinates.Length; i++)
            mesh.SetCoordinates(i, coordinates[i]);
        if (mergeSubmeshes)
            Merge();
        for (int i = 0; i < mSubmeshes.Count; i++)
            mesh.SetTriangles(i, mSubmeshes[i].Indices, mSubmeshes[i].Topology);
        if (!mergeSubmeshes)
            mesh.ComingLevels = MeshLevels.Join(mesh, mLevels);
    }

    /// <summary>One list of all meshes; empty when none of them has it.</summary>
    private T[] Join<T>(Func<Mesh, T[]> list, T missing)
    {
        if (!mRuns.Exists(run => HasFull(run.Mesh)))
            return [];
        var all = new T[mVertexCount];
        foreach (Run run in mRuns)
        {
            if (HasFull(run.Mesh))
                list(run.Mesh).CopyTo(all, run.FirstVertex);
            else
                Of(run, all).Fill(missing);
        }
        return all;

        bool HasFull(Mesh mesh) => mesh.VertexCount > 0 && list(mesh).Length == mesh.VertexCount;
    }

    private static Span<T> Of<T>(in Run run, T[] list) =>
        list.Length == 0 ? [] : list.AsSpan(run.FirstVertex, run.Mesh.VertexCount);

    private static void Move(in Run run, Vector3[] positions, Vector3[] normals, Vector4[] tangents)
    {
        Matrix4x4 transform = run.Transform;
        Matrix4x4.Invert(transform, out Matrix4x4 inverse);
        Matrix4x4 forNormals = Matrix4x4.Transpose(inverse);
        foreach (ref Vector3 p in Of(run, positions))
            p = Vector3.Transform(p, transform);
        foreach (ref Vector3 n in Of(run, normals))
            if (n != Vector3.Zero)
                n = Vector3.Normalize(Vector3.TransformNormal(n, forNormals));
        foreach (ref Vector4 t in Of(run, tangents))
            t = new(Vector3.Normalize(Vector3.TransformNormal(new(t.X, t.Y, t.Z), transform)), t.W);
    }

    private void AddSubmesh(in CombineEntry entry, int firstVertex, bool mirrored)
    {
        int[] indices = entry.Submesh < entry.Mesh.SubmeshCount ? [.. entry.Mesh.GetTriangles(entry.Submesh)] : [];
        MeshTopology topology = indices.Length > 0 ? entry.Mesh.GetTopology(entry.Submesh) : MeshTopology.Triangles;
        foreach (ref int index in indices.AsSpan())
            index += firstVertex;
        if (mirrored && topology == MeshTopology.Triangles)
            for (int i = 0; i + 2 < indices.Length; i += 3)
                indices.AsSpan(i + 1, 2).Reverse();
        mSubmeshes.Add((indices, topology));
    }

    /// <summary>Makes one submesh of all that are like the first.</summary>
    private void Merge()
    {
        MeshTopology topology = mSubmeshes.Count > 0 ? mSubmeshes[0].Topology : MeshTopology.Triangles;
        int[] indices = [.. mSubmeshes.Where(s => s.Topology == topology).SelectMany(s => s.Indices)];
        mSubmeshes.Clear();
        mSubmeshes.Add((indices, topology));
    }
}
