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
}
