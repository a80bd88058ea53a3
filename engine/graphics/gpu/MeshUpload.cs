namespace Engine;

/// <summary>
/// Writes a mesh's lists one after the other into its vertex array, as they are: nothing is converted or copied on the
/// way.
/// </summary>
internal static unsafe class MeshUpload
{
    public static void Write(Mesh mesh, MeshLevels? levels, VertexArray target)
    {
        int count = mesh.VertexCount;
        nint vertexBytes = Size(mesh.Positions, count) + Size(mesh.Normals, count) + Size(mesh.Tangents, count)
            + Size(mesh.Colors, count) + Size(mesh.BoneWeights, count);
        for (int i = 0; i < Mesh.COORDINATE_CHANNELS; i++)
            vertexBytes += Size(mesh.GetCoordinates(i), count);
        nint indexCount = 0;
        for (int i = 0; i < mesh.SubmeshCount; i++)
            indexCount += mesh.GetTriangles(i).Length;
        indexCount += (mesh.Cells?.Indices.Length ?? 0) + (levels?.Indices.Length ?? 0);
        target.Reserve(vertexBytes, indexCount * sizeof(int), GL.STATIC_DRAW);

        nint at = 0;
        Write(target, mesh.Positions, count, VertexAttributes.POSITION, 3, GL.FLOAT, ref at);
        Write(target, mesh.Normals, count, VertexAttributes.NORMAL, 3, GL.FLOAT, ref at);
        Write(target, mesh.Tangents, count, VertexAttributes.TANGENT, 4, GL.FLOAT, ref at);
        Write(target, mesh.Colors, count, VertexAttributes.COLOR, 4, GL.UNSIGNED_BYTE, ref at);
        for (int i = 0; i < Mesh.COORDINATE_CHANNELS; i++)
            Write(target, mesh.GetCoordinates(i), count, VertexAttributes.COORDINATES + (uint)i, 2, GL.FLOAT, ref at);
        nint bones = at;
        Write(target, mesh.BoneWeights, count, VertexAttributes.BONES, 4, GL.INT, ref at);
        int stride = at > bones ? sizeof(BoneWeight) : 0;
        target.Describe(VertexAttributes.WEIGHTS, 4, GL.FLOAT, stride, bones + 4 * sizeof(int));

        WriteIndices(mesh, target);
        if (levels is not null)
            target.WriteIndices(levels.First, levels.Indices);
    }

    public static bool AreValid(ReadOnlySpan<int> indices, int vertexCount)
    {
        uint highest = 0;
        foreach (int index in indices)
            highest = Math.Max(highest, (uint)index);
        return highest < (uint)vertexCount || indices.IsEmpty;
    }

    private static void WriteIndices(Mesh mesh, VertexArray target)
    {
        int first = 0;
        for (int i = 0; i < mesh.SubmeshCount; i++)
        {
            int[] indices = mesh.GetTriangles(i);
            mesh.SetFirst(i, first);
            if (AreValid(indices, mesh.VertexCount))
            {
                target.WriteIndices(first, indices);
            }
            else
            {
                // What the GPU reads beyond the vertices is anybody's memory, so nothing of it may get there.
                Log.Error($"Mesh \"{mesh.Name}\": submesh {i} points beyond the {mesh.VertexCount} vertices.");
                target.WriteIndices(first, new int[indices.Length]);
            }
            first += indices.Length;
        }
        if (mesh.Cells is { } cells)
            target.WriteIndices(cells.First, cells.Indices);
    }

    private static nint Size<T>(T[] values, int count) where T : unmanaged =>
        values.Length == count ? (nint)count * sizeof(T) : 0;

    /// <summary>A list that doesn't fit the vertices counts as missing.</summary>
    private static void Write<T>(VertexArray target, T[] values, int count, uint attribute, int components, uint type,
        ref nint at) where T : unmanaged
    {
        if (values.Length != count || count == 0)
        {
            target.Describe(attribute, components, type, 0, 0);
            return;
        }
        target.WriteVertices<T>(at, values);
        target.Describe(attribute, components, type, sizeof(T), at);
        at += (nint)count * sizeof(T);
    }
}
