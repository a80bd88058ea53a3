namespace Engine;

/// <summary>A submesh to combine with others; see <see cref="Mesh.Combine"/>.</summary>
public record struct CombineEntry(Mesh Mesh, int Submesh, Matrix4x4 Transform);

/// <summary>
/// Combines the vertices, bones and triangles of several meshes. Consecutive entries with ascending submeshes of the
/// same mesh share one copy of its bones and, if they have the same transform, of its vertices. Any other entry begins
/// a new copy: a second sword, for example, gets bones of its own. The caller's list of bones must contain the bones of
/// each copy in the same order.
/// </summary>
internal sealed class MeshCombiner
{
    /// <summary>A copy of a mesh's vertices, and the index of its first vertex and first bone in the result.</summary>
    private readonly record struct MeshCopy(Mesh Mesh, Matrix4x4 Transform, int FirstVertex, int FirstBone);

    private readonly List<MeshCopy> mCopies = [];
    private readonly List<(int[] Indices, MeshTopology Topology)> mSubmeshes = [];
    private readonly List<(Task<MeshLevels?>? Levels, int Submesh, int FirstVertex)> mLevels = [];
    private readonly List<Matrix4x4> mBindPoses = [];
    private readonly int mVertexCount;

    public MeshCombiner(IReadOnlyList<CombineEntry> entries, bool useTransforms)
    {
        CombineEntry previous = default;
        int firstBone = 0;
        foreach (CombineEntry entry in entries)
        {
            if (entry.Mesh == null)
                continue;
            Matrix4x4 transform = useTransforms ? entry.Transform : Matrix4x4.Identity;
            // The next submesh of the same mesh belongs to the same copy. If submeshes repeat, another copy begins.
            bool sharesBones = ReferenceEquals(entry.Mesh, previous.Mesh) && entry.Submesh > previous.Submesh;
            if (!sharesBones)
            {
                firstBone = mBindPoses.Count;
                mBindPoses.AddRange(entry.Mesh.BindPoses);
            }
            bool sharesVertices = sharesBones && transform == previous.Transform;
            if (!sharesVertices)
            {
                mCopies.Add(new MeshCopy(entry.Mesh, transform, mVertexCount, firstBone));
                mVertexCount += entry.Mesh.VertexCount;
            }
            previous = new(entry.Mesh, entry.Submesh, transform);

            int firstVertex = mCopies[^1].FirstVertex;
            AddSubmesh(entry, firstVertex, isMirrored: transform.GetDeterminant() < 0);
            mLevels.Add((transform.IsIdentity ? entry.Mesh.LevelsTask : null, entry.Submesh, firstVertex));
        }
    }

    /// <summary>Replaces the content of a mesh with the combined one.</summary>
    public void WriteTo(Mesh mesh, bool mergeSubmeshes)
    {
        Vector3[] positions = JoinLists(static m => m.Positions, Vector3.Zero);
        Vector3[] normals = JoinLists(static m => m.Normals, Vector3.Zero);
        Vector4[] tangents = JoinLists(static m => m.Tangents, new Vector4(1, 0, 0, 1));
        Color32[] colors = JoinLists(static m => m.Colors, new Color32(255, 255, 255));
        BoneWeight[] weights = JoinLists(static m => m.BoneWeights, new BoneWeight { Weight0 = 1 });
        Vector2[][] coordinates =
        [
            JoinLists(static m => m.GetCoordinates(0), Vector2.Zero), JoinLists(static m => m.GetCoordinates(1), Vector2.Zero),
            JoinLists(static m => m.GetCoordinates(2), Vector2.Zero), JoinLists(static m => m.GetCoordinates(3), Vector2.Zero),
        ];
        foreach (MeshCopy copy in mCopies)
        {
            if (!copy.Transform.IsIdentity)
                TransformVertices(copy, positions, normals, tangents);
            foreach (ref BoneWeight w in GetSlice(copy, weights))
            {
                w.Bone0 += copy.FirstBone;
                w.Bone1 += copy.FirstBone;
                w.Bone2 += copy.FirstBone;
                w.Bone3 += copy.FirstBone;
            }
        }

        // Clear the mesh only now, because it may itself be one of those that are combined.
        mesh.Clear();
        mesh.Positions = positions;
        mesh.Normals = normals;
        mesh.Tangents = tangents;
        mesh.Colors = colors;
        mesh.BoneWeights = weights;
        mesh.BindPoses = [.. mBindPoses];
        for (int i = 0; i < coordinates.Length; i++)
            mesh.SetCoordinates(i, coordinates[i]);
        if (mergeSubmeshes)
            MergeSubmeshes();
        for (int i = 0; i < mSubmeshes.Count; i++)
            mesh.SetTriangles(i, mSubmeshes[i].Indices, mSubmeshes[i].Topology);
        // The simplified versions of the original meshes are stored by submesh, so a merged submesh can't use them.
        if (!mergeSubmeshes)
            mesh.LevelsTask = MeshLevels.CombineAsync(mesh, mLevels);
    }

    /// <summary>
    /// Returns one list with the values of all meshes. A mesh without values gets the default value for each of its
    /// vertices. The list is empty if no mesh has values.
    /// </summary>
    /// <param name="getValues">Returns the values of one mesh, such as its normals.</param>
    private T[] JoinLists<T>(Func<Mesh, T[]> getValues, T defaultValue)
    {
        if (!mCopies.Exists(copy => HasValues(copy.Mesh)))
            return [];
        var all = new T[mVertexCount];
        foreach (MeshCopy copy in mCopies)
        {
            if (HasValues(copy.Mesh))
                getValues(copy.Mesh).CopyTo(all, copy.FirstVertex);
            else
                GetSlice(copy, all).Fill(defaultValue);
        }
        return all;

        // True if the mesh has a value for each of its vertices.
        bool HasValues(Mesh mesh) => mesh.VertexCount > 0 && getValues(mesh).Length == mesh.VertexCount;
    }

    /// <summary>Returns the part of a combined list that belongs to one of the meshes; empty if the list is empty.</summary>
    private static Span<T> GetSlice<T>(in MeshCopy copy, T[] list) =>
        list.Length == 0 ? [] : list.AsSpan(copy.FirstVertex, copy.Mesh.VertexCount);

    private static void TransformVertices(in MeshCopy copy, Vector3[] positions, Vector3[] normals, Vector4[] tangents)
    {
        Matrix4x4 transform = copy.Transform;
        // With this matrix, normals stay at a right angle to the surface even if the scale is uneven.
        Matrix4x4.Invert(transform, out Matrix4x4 inverse);
        Matrix4x4 normalTransform = Matrix4x4.Transpose(inverse);
        foreach (ref Vector3 p in GetSlice(copy, positions))
            p = Vector3.Transform(p, transform);
        foreach (ref Vector3 n in GetSlice(copy, normals))
            if (n != Vector3.Zero)
                n = Vector3.Normalize(Vector3.TransformNormal(n, normalTransform));
        foreach (ref Vector4 t in GetSlice(copy, tangents))
            t = new(Vector3.Normalize(Vector3.TransformNormal(new(t.X, t.Y, t.Z), transform)), t.W);
    }

    private void AddSubmesh(in CombineEntry entry, int firstVertex, bool isMirrored)
    {
        int[] indices = entry.Submesh < entry.Mesh.SubmeshCount ? [.. entry.Mesh.GetTriangles(entry.Submesh)] : [];
        MeshTopology topology = indices.Length > 0 ? entry.Mesh.GetTopology(entry.Submesh) : MeshTopology.Triangles;
        foreach (ref int index in indices.AsSpan())
            index += firstVertex;
        if (isMirrored && topology == MeshTopology.Triangles)
        {
            // Mirroring reverses the order of the corners. Exchange two of them, so that it is clockwise again.
            for (int i = 0; i + 2 < indices.Length; i += 3)
                (indices[i + 1], indices[i + 2]) = (indices[i + 2], indices[i + 1]);
        }
        mSubmeshes.Add((indices, topology));
    }

    /// <summary>
    /// Merges all submeshes that have the same topology as the first one, and removes the other submeshes.
    /// </summary>
    private void MergeSubmeshes()
    {
        MeshTopology topology = mSubmeshes.Count > 0 ? mSubmeshes[0].Topology : MeshTopology.Triangles;
        int[] indices = [.. mSubmeshes.Where(s => s.Topology == topology).SelectMany(s => s.Indices)];
        mSubmeshes.Clear();
        mSubmeshes.Add((indices, topology));
    }
}
