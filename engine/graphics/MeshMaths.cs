namespace Engine;

/// <summary>Computes bounds and normals from the positions and triangles of a mesh.</summary>
internal static class MeshMaths
{
    public static Bounds GetBounds(ReadOnlySpan<Vector3> positions)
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

    /// <summary>Returns the box around each triangle.</summary>
    public static Bounds[] GetTriangleBounds(Vector3[] positions, int[] indices)
    {
        var boxes = new Bounds[indices.Length / 3];
        for (int i = 0; i < boxes.Length; i++)
        {
            Vector3 a = positions[indices[i * 3]], b = positions[indices[i * 3 + 1]], c = positions[indices[i * 3 + 2]];
            boxes[i] = Bounds.FromMinMax(Vector3.Min(a, Vector3.Min(b, c)), Vector3.Max(a, Vector3.Max(b, c)));
        }
        return boxes;
    }

    /// <summary>True if all three vertices of every triangle have the same normal (flat shading).</summary>
    public static bool IsFlatShaded(Mesh mesh)
    {
        const float MIN_COSINE = 0.999f;
        Vector3[] normals = mesh.Normals;
        if (normals.Length != mesh.VertexCount)
            return false;
        for (int s = 0; s < mesh.SubmeshCount; s++)
        {
            int[] indices = mesh.GetTriangles(s);
            if (mesh.GetTopology(s) != MeshTopology.Triangles || !MeshUpload.AreIndicesValid(indices, normals.Length))
                return false;
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                Vector3 a = normals[indices[i]], b = normals[indices[i + 1]], c = normals[indices[i + 2]];
                if (Vector3.Dot(a, b) < MIN_COSINE || Vector3.Dot(a, c) < MIN_COSINE)
                    return false;
            }
        }
        return true;
    }

    public static Vector3[] CalculateNormals(Mesh mesh)
    {
        Vector3[] positions = mesh.Positions;
        var normals = new Vector3[positions.Length];
        for (int s = 0; s < mesh.SubmeshCount; s++)
        {
            if (mesh.GetTopology(s) != MeshTopology.Triangles)
                continue;
            int[] indices = mesh.GetTriangles(s);
            for (int i = 0; i + 2 < indices.Length; i += 3)
            {
                // The length of the cross product is twice the triangle's area, so larger triangles count more. In a
                // left-handed world it points to the side from which the corners are in clockwise order.
                int a = indices[i], b = indices[i + 1], c = indices[i + 2];
                Vector3 normal = Vector3.Cross(positions[b] - positions[a], positions[c] - positions[a]);
                normals[a] += normal;
                normals[b] += normal;
                normals[c] += normal;
            }
        }
        for (int i = 0; i < normals.Length; i++)
            normals[i] = normals[i].LengthSquared() > 0 ? Vector3.Normalize(normals[i]) : Vector3.UnitY;
        return normals;
    }

    /// <summary>
    /// Returns for each bone the box around the vertices that the bone moves, in the bone's space. The box has a
    /// negative size if the bone moves no vertices.
    /// </summary>
    public static Bounds[] GetBoneBounds(Mesh mesh)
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
            IncludeVertex(w.Bone0, w.Weight0, position);
            IncludeVertex(w.Bone1, w.Weight1, position);
            IncludeVertex(w.Bone2, w.Weight2, position);
            IncludeVertex(w.Bone3, w.Weight3, position);
        }
        var boxes = new Bounds[poses.Length];
        for (int i = 0; i < poses.Length; i++)
            boxes[i] = Bounds.FromMinMax(min[i], max[i]);
        return boxes;

        void IncludeVertex(int bone, float weight, Vector3 position)
        {
            if (weight <= 0 || (uint)bone >= (uint)poses.Length)
                return;
            position = Vector3.Transform(position, poses[bone]);
            min[bone] = Vector3.Min(min[bone], position);
            max[bone] = Vector3.Max(max[bone], position);
        }
    }
}
