namespace Engine;

/// <summary>Up to four bones that move a vertex, by their index in the mesh's bind poses.</summary>
public record struct BoneWeight(int Bone0, int Bone1, int Bone2, int Bone3, float Weight0, float Weight1, float Weight2, float Weight3);

/// <summary>One mesh to join into another; see <see cref="Mesh.Combine"/>.</summary>
public record struct CombineEntry(Mesh Mesh, int Submesh, Matrix4x4 Transform);

public enum MeshTopology { Triangles, Lines }

/// <summary>Triangles, clockwise from the front. Lists that a mesh doesn't use are empty.</summary>
public sealed class Mesh : EngineObject
{
    public Vector3[] Positions { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector3[] Normals { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector4[] Tangents { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Color32[] Colors { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public BoneWeight[] BoneWeights { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Matrix4x4[] BindPoses { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>Four pairs of texture coordinates, channels 0 to 3.</summary>
    public Vector2[] GetCoordinates(int channel) => throw new NotImplementedException();
    public void SetCoordinates(int channel, Vector2[] coordinates) => throw new NotImplementedException();

    public int VertexCount => throw new NotImplementedException();
    public int SubmeshCount { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public int[] GetTriangles(int submesh) => throw new NotImplementedException();
    public void SetTriangles(int submesh, int[] indices, MeshTopology topology = MeshTopology.Triangles) => throw new NotImplementedException();

    public Bounds Bounds { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public void RecalculateBounds() => throw new NotImplementedException();
    public void RecalculateNormals() => throw new NotImplementedException();
    /// <summary>Says that the mesh changes often.</summary>
    public void MarkDynamic() => throw new NotImplementedException();
    public void Clear() => throw new NotImplementedException();

    /// <summary>Replaces this mesh by the given ones, each a submesh of its own or all merged into one.</summary>
    public void Combine(IReadOnlyList<CombineEntry> entries, bool mergeSubmeshes, bool useTransforms) => throw new NotImplementedException();
}
