using System.Runtime.InteropServices;

namespace Engine;

/// <summary>One mesh to join into another; see <see cref="Mesh.Combine"/>.</summary>
public record struct CombineEntry(Mesh Mesh, int Submesh, Matrix4x4 Transform);

/// <summary>
/// Collects the vertices, bones and triangles of several meshes. A mesh that comes submesh by submesh gives its vertices
/// and its bones once, so that who joins models lists the bones of each once. One that begins anew is another model of
/// the same kind, such as a second sword, and has bones of its own.
/// </summary>
internal sealed class MeshCombiner
{
    private static readonly Vector4 mNoTangent = new(1, 0, 0, 1);

    private readonly List<Vector3> mPositions = [], mNormals = [];
    private readonly List<Vector4> mTangents = [];
    private readonly List<Color32> mColors = [];
    private readonly List<BoneWeight> mWeights = [];
    private readonly List<Matrix4x4> mBindPoses = [];
    private readonly List<Vector2>[] mCoordinates = [[], [], [], []];
    private readonly List<(int[] Indices, MeshTopology Topology)> mSubmeshes = [];

    public MeshCombiner(IReadOnlyList<CombineEntry> entries, bool useTransforms)
    {
        CombineEntry last = default;
        int firstVertex = 0, firstBone = 0;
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
                firstVertex = mPositions.Count;
                AddVertices(entry.Mesh, transform, firstBone);
            }
            last = new(entry.Mesh, entry.Submesh, transform);
            AddSubmesh(entry, firstVertex, transform.GetDeterminant() < 0);
        }
    }

    public void WriteTo(Mesh mesh, bool mergeSubmeshes)
    {
        mesh.Clear();
        mesh.Positions = [.. mPositions];
        mesh.Normals = Used(mNormals, Vector3.Zero);
        mesh.Tangents = Used(mTangents, mNoTangent);
        mesh.Colors = Used(mColors, new Color32(255, 255, 255));
        mesh.BoneWeights = mBindPoses.Count > 0 ? [.. mWeights] : [];
        mesh.BindPoses = [.. mBindPoses];
        for (int i = 0; i < mCoordinates.Length; i++)
            mesh.SetCoordinates(i, Used(mCoordinates[i], Vector2.Zero));

        if (mergeSubmeshes)
        {
            MeshTopology topology = mSubmeshes.Count > 0 ? mSubmeshes[0].Topology : MeshTopology.Triangles;
            int[] indices = [.. mSubmeshes.Where(s => s.Topology == topology).SelectMany(s => s.Indices)];
            mesh.SetTriangles(0, indices, topology);
            return;
        }
        for (int i = 0; i < mSubmeshes.Count; i++)
            mesh.SetTriangles(i, mSubmeshes[i].Indices, mSubmeshes[i].Topology);
    }

    private void AddVertices(Mesh mesh, in Matrix4x4 transform, int firstBone)
    {
        int count = mesh.VertexCount;
        Matrix4x4.Invert(transform, out Matrix4x4 inverse);
        Matrix4x4 forNormals = Matrix4x4.Transpose(inverse);

        foreach (Vector3 p in mesh.Positions)
            mPositions.Add(Vector3.Transform(p, transform));
        Add(mNormals, mesh.Normals, count, Vector3.Zero);
        Add(mTangents, mesh.Tangents, count, mNoTangent);
        Add(mColors, mesh.Colors, count, new Color32(255, 255, 255));
        for (int i = 0; i < mCoordinates.Length; i++)
            Add(mCoordinates[i], mesh.GetCoordinates(i), count, Vector2.Zero);
        Add(mWeights, mesh.BoneWeights, count, new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0));

        if (!transform.IsIdentity)
        {
            foreach (ref Vector3 n in Last(mNormals, count))
                if (n != Vector3.Zero)
                    n = Vector3.Normalize(Vector3.TransformNormal(n, forNormals));
            foreach (ref Vector4 t in Last(mTangents, count))
                t = new(Vector3.Normalize(Vector3.TransformNormal(new(t.X, t.Y, t.Z), transform)), t.W);
        }
        foreach (ref BoneWeight w in Last(mWeights, count))
        {
            w.Bone0 += firstBone;
            w.Bone1 += firstBone;
            w.Bone2 += firstBone;
            w.Bone3 += firstBone;
        }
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

    private static void Add<T>(List<T> list, T[] values, int count, T missing)
    {
        if (values.Length == count)
            list.AddRange(values);
        else
            list.AddRange(Enumerable.Repeat(missing, count));
    }

    private static Span<T> Last<T>(List<T> list, int count) => CollectionsMarshal.AsSpan(list)[^count..];

    /// <summary>Nothing when no mesh had this part.</summary>
    private static T[] Used<T>(List<T> list, T missing) where T : IEquatable<T> =>
        list.TrueForAll(v => v.Equals(missing)) ? [] : [.. list];
}
