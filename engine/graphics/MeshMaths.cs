namespace Engine;

/// <summary>What can be worked out from a mesh's positions and triangles.</summary>
internal static class MeshMaths
{
    public static Bounds BoundsOf(ReadOnlySpan<Vector3> positions)
    {
        if (positions.IsEmpty)
            return default;
        Vector3 min = positions[0], max = min;
        foreach (Vector3 p in positions)
        {
            min = Vector3.Min(min, p);
            max = Vector3.Max(max, p);
        }
        return Bounds.FromMinMax(min, max);
    }

    /// <summary>The box around each triangle.</summary>
    public static Bounds[] TriangleBoundsOf(Vector3[] positions, int[] indices)
    {
        var boxes = new Bounds[indices.Length / 3];
        for (int i = 0; i < boxes.Length; i++)
        {
            Vector3 a = positions[indices[i * 3]], b = positions[indices[i * 3 + 1]], c = positions[indices[i * 3 + 2]];
            boxes[i] = Bounds.FromMinMax(Vector3.Min(a, Vector3.Min(b, c)), Vector3.Max(a, Vector3.Max(b, c)));
        }
        return boxes;
    }

    /// <summary>Whether the surface looks one way all over each triangle.</summary>
    public static bool IsFaceted(Mesh mesh)
    {
        const float SAME = 0.999f;
        Vector3[] normals = mesh.Normals;
        if (normals.Length != mesh.VertexCount)
            return false;
        for (int s = 0; s < mesh.SubmeshCount; s++)
        {
            int[] t = mesh.GetTriangles(s);
            if (mesh.GetTopology(s) != MeshTopology.Triangles || !MeshUpload.AreValid(t, normals.Length))
                return false;
            for (int i = 0; i + 2 < t.Length; i += 3)
                if (Vector3.Dot(normals[t[i]], normals[t[i + 1]]) < SAME || Vector3.Dot(normals[t[i]], normals[t[i + 2]]) < SAME)
                    return false;
        }
        return true;
    }

    public static Vector3[] NormalsOf(Mesh mesh)
    {
        Vector3[] positions = mesh.Positions;
        var normals = new Vector3[positions.Length];
        for (int s = 0; s < mesh.SubmeshCount; s++)
        {
            if (mesh.GetTopology(s) != MeshTopology.Triangles)
                continue;
            int[] t = mesh.GetTriangles(s);
            for (int i = 0; i + 2 < t.Length; i += 3)
            {
                // The cross product's length is twice the area. In a left-handed world it points to the clockwise side.
                Vector3 corner = positions[t[i]];
                Vector3 normal = Vector3.Cross(positions[t[i + 1]] - corner, positions[t[i + 2]] - corner);
                normals[t[i]] += normal;
                normals[t[i + 1]] += normal;
                normals[t[i + 2]] += normal;
            }
        }
        for (int i = 0; i < normals.Length; i++)
            normals[i] = normals[i].LengthSquared() > 0 ? Vector3.Normalize(normals[i]) : Vector3.UnitY;
        return normals;
    }

    /// <summary>For each bone, the box around what it moves, in its own space; of negative size for nothing.</summary>
    public static Bounds[] BoneBoundsOf(Mesh mesh)
    {
        Matrix4x4[] poses = mesh.BindPoses;
        var min = new Vector3[poses.Length];
        var max = new Vector3[poses.Length];
        Array.Fill(min, new Vector3(float.MaxValue));
        Array.Fill(max, new Vector3(float.MinValue));
        int count = Math.Min(mesh.VertexCount, mesh.BoneWeights.Length);
        for (int i = 0; i < count; i++)
        {
            Vector3 position = mesh.Positions[i];
            BoneWeight w = mesh.BoneWeights[i];
            Widen(w.Bone0, w.Weight0, position);
            Widen(w.Bone1, w.Weight1, position);
            Widen(w.Bone2, w.Weight2, position);
            Widen(w.Bone3, w.Weight3, position);
        }
        var boxes = new Bounds[poses.Length];
        for (int i = 0; i < poses.Length; i++)
            boxes[i] = Bounds.FromMinMax(min[i], max[i]);
        return boxes;

        void Widen(int bone, float weight, Vector3 position)
        {
            if (weight <= 0 || (uint)bone >= (uint)poses.Length)
                return;
            position = Vector3.Transform(position, poses[bone]);
            min[bone] = Vector3.Min(min[bone], position);
            max[bone] = Vector3.Max(max[bone], position);
        }
    }
}
