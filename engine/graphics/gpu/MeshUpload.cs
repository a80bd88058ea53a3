namespace Engine;

/// <summary>
/// Writes the lists of a mesh one after another into its vertex array, without converting or copying them first.
/// </summary>
internal static unsafe class MeshUpload
{
    public static void Write(Mesh mesh, MeshLevels? levels, VertexArray target)
    {
        // Allocate memory for everything.
        int count = mesh.VertexCount;
        nint vertexBytes = GetByteCount(mesh.Positions, count) + GetByteCount(mesh.Normals, count) + GetByteCount(mesh.Tangents, count)
            + GetByteCount(mesh.Colors, count) + GetByteCount(mesh.BoneWeights, count);
        for (int i = 0; i < Mesh.COORDINATE_CHANNELS; i++)
            vertexBytes += GetByteCount(mesh.GetCoordinates(i), count);
        nint indexCount = 0;
        for (int i = 0; i < mesh.SubmeshCount; i++)
            indexCount += mesh.GetTriangles(i).Length;
        indexCount += (mesh.Cells?.Indices.Length ?? 0) + (levels?.Indices.Length ?? 0);
        target.Reserve(vertexBytes, indexCount * sizeof(int), GL.STATIC_DRAW);

        // Write the lists of vertices. Each call moves the offset to the end of its list.
        nint offset = 0;
        Write(target, mesh.Positions, count, VertexAttributes.POSITION, components: 3, GL.FLOAT, ref offset);
        Write(target, mesh.Normals, count, VertexAttributes.NORMAL, components: 3, GL.FLOAT, ref offset);
        Write(target, mesh.Tangents, count, VertexAttributes.TANGENT, components: 4, GL.FLOAT, ref offset);
        Write(target, mesh.Colors, count, VertexAttributes.COLOR, components: 4, GL.UNSIGNED_BYTE, ref offset);
        for (int i = 0; i < Mesh.COORDINATE_CHANNELS; i++)
            Write(target, mesh.GetCoordinates(i), count, VertexAttributes.COORDINATES + (uint)i, components: 2, GL.FLOAT, ref offset);
        // Each entry of this list has four bones, followed by their four weights.
        nint bonesOffset = offset;
        Write(target, mesh.BoneWeights, count, VertexAttributes.BONES, components: 4, GL.INT, ref offset);
        bool hasBones = offset > bonesOffset;
        int stride = hasBones ? sizeof(BoneWeight) : 0;
        target.SetAttribute(VertexAttributes.WEIGHTS, 4, GL.FLOAT, stride, bonesOffset + 4 * sizeof(int));

        WriteIndices(mesh, target);
        if (levels is not null)
            target.WriteIndices(levels.FirstIndex, levels.Indices);
    }

    /// <summary>True if all indices refer to existing vertices.</summary>
    public static bool AreIndicesValid(ReadOnlySpan<int> indices, int vertexCount)
    {
        // Negative indices become very high numbers.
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
            mesh.SetFirstIndex(i, first);
            if (AreIndicesValid(indices, mesh.VertexCount))
            {
                target.WriteIndices(first, indices);
            }
            else
            {
                // The GPU would read foreign memory beyond the vertices, so write zeros instead of these indices.
                Log.Error($"Mesh \"{mesh.Name}\": submesh {i} points beyond the {mesh.VertexCount} vertices.");
                target.WriteIndices(first, new int[indices.Length]);
            }
            first += indices.Length;
        }
        if (mesh.Cells is { } cells)
            target.WriteIndices(cells.FirstIndex, cells.Indices);
    }

    private static nint GetByteCount<T>(T[] values, int count) where T : unmanaged =>
        values.Length == count ? (nint)count * sizeof(T) : 0;

    /// <summary>Writes one list. A list whose length isn't the number of vertices counts as missing.</summary>
    private static void Write<T>(VertexArray target, T[] values, int count, uint attribute, int components, uint type,
        ref nint offset) where T : unmanaged
    {
        if (values.Length != count || count == 0)
        {
            // Without a stride, the attribute is switched off.
            target.SetAttribute(attribute, components, type, stride: 0, offset: 0);
            return;
        }
        target.WriteVertices<T>(offset, values);
        target.SetAttribute(attribute, components, type, sizeof(T), offset);
        offset += (nint)count * sizeof(T);
    }
}
