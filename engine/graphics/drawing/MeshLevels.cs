using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Versions of a skinned mesh with fewer and fewer triangles, for characters that are far away. Without them, software
/// rendering would spend most of its time on triangles that are smaller than a pixel.
/// </summary>
internal sealed class MeshLevels
{
    /// <summary>How far the surface of each level may deviate from the original, in the mesh's space.</summary>
    private static readonly float[] mMaxDeviations = [0.005f, 0.01f, 0.018f, 0.032f, 0.06f, 0.11f];

    private readonly List<int> mIndices = [];
    /// <summary>The index ranges of all submeshes in the first level, then those in the second level, and so on.</summary>
    private readonly List<(int First, int Count)> mRanges = [];
    private readonly int mSubmeshCount;

    private MeshLevels(Mesh mesh)
    {
        mSubmeshCount = mesh.SubmeshCount;
        for (int i = 0; i < mSubmeshCount; i++)
            FirstIndex += mesh.GetTriangles(i).Length;
    }

    /// <summary>The indices of the triangles in all levels.</summary>
    public ReadOnlySpan<int> Indices => CollectionsMarshal.AsSpan(mIndices);
    /// <summary>The position of these indices in the GPU's index buffer, after the mesh's own indices.</summary>
    public int FirstIndex { get; }

    /// <summary>
    /// Computes the levels on another thread, which takes some milliseconds. Returns null if the mesh has no bones or
    /// is invalid.
    /// </summary>
    public static Task<MeshLevels?>? ComputeAsync(Mesh mesh)
    {
        // Levels are made for characters, so only meshes with bones have them. Their data must be complete.
        int count = mesh.VertexCount;
        bool hasBones = count > 0 && mesh.BoneWeights.Length == count;
        bool hasValidColors = mesh.Colors.Length == 0 || mesh.Colors.Length == count;
        if (!hasBones || !hasValidColors)
            return null;
        for (int i = 0; i < mesh.SubmeshCount; i++)
        {
            int[] indices = mesh.GetTriangles(i);
            bool hasTriangles = mesh.GetTopology(i) == MeshTopology.Triangles && indices.Length % 3 == 0;
            if (!hasTriangles || !MeshUpload.AreIndicesValid(indices, count))
                return null;
        }

        var levels = new MeshLevels(mesh);
        var simplifier = new MeshSimplifier(mesh);
        return Task.Run(() =>
        {
            // Guard.Run logs an exception. The result then stays null, and the mesh is drawn with all triangles.
            MeshLevels? result = null;
            Guard.Run(() => result = levels.ComputeLevels(simplifier));
            return result;
        });
    }

    /// <summary>Combines the levels of several meshes, for a mesh that was combined from their submeshes.</summary>
    /// <param name="parts">
    /// For each submesh: the levels of its original mesh, its number there, and the new index of that mesh's first
    /// vertex.
    /// </param>
    public static Task<MeshLevels?>? CombineAsync(
        Mesh combinedMesh, List<(Task<MeshLevels?>? Levels, int Submesh, int FirstVertex)> parts)
    {
        if (parts.Exists(part => part.Levels is null))
            return null;
        var combinedLevels = new MeshLevels(combinedMesh);
        return Task.WhenAll(parts.Select(part => part.Levels!)).ContinueWith(
            _ => combinedLevels.CopyLevels(parts), default, TaskContinuationOptions.OnlyOnRanToCompletion, TaskScheduler.Default);
    }

    /// <summary>
    /// Returns the range of a submesh's indices on the GPU, from the coarsest level that is accurate enough. The count
    /// is 0 if the submesh needs all of its triangles.
    /// </summary>
    /// <param name="maxDeviation">How far the surface may deviate from the original, in the mesh's space.</param>
    public (int First, int Count) GetIndexRange(int submesh, float maxDeviation)
    {
        // The last level is the coarsest one. Find the first one from there that is accurate enough.
        int level = mMaxDeviations.Length - 1;
        while (level >= 0 && mMaxDeviations[level] > maxDeviation)
            level--;
        if (level < 0 || submesh >= mSubmeshCount)
            return default;
        (int first, int count) = mRanges[level * mSubmeshCount + submesh];
        return count == 0 ? default : (FirstIndex + first, count);
    }

    /// <summary>Computes the levels of a single mesh.</summary>
    private MeshLevels ComputeLevels(MeshSimplifier simplifier)
    {
        simplifier.Prepare();
        foreach (float maxDeviation in mMaxDeviations)
        {
            simplifier.Simplify(maxDeviation);
            for (int i = 0; i < mSubmeshCount; i++)
                Add(simplifier.GetTriangles(i), firstVertex: 0);
        }
        return this;
    }

    /// <summary>Copies the finished levels of several meshes. Returns null if one of them has none.</summary>
    private MeshLevels? CopyLevels(List<(Task<MeshLevels?>? Levels, int Submesh, int FirstVertex)> parts)
    {
        for (int level = 0; level < mMaxDeviations.Length; level++)
            foreach ((Task<MeshLevels?>? task, int submesh, int firstVertex) in parts)
            {
                // If one of the meshes has no levels, the combined mesh is always drawn with all triangles.
                MeshLevels? levels = task!.Result;
                if (levels is null || submesh >= levels.mSubmeshCount)
                    return null;
                (int first, int count) = levels.mRanges[level * levels.mSubmeshCount + submesh];
                Add(levels.Indices.Slice(first, count), firstVertex);
            }
        return this;
    }

    /// <summary>Adds the triangles of the next submesh.</summary>
    /// <param name="firstVertex">The number to add to each index.</param>
    private void Add(ReadOnlySpan<int> triangles, int firstVertex)
    {
        mRanges.Add((mIndices.Count, triangles.Length));
        foreach (int index in triangles)
            mIndices.Add(index + firstVertex);
    }
}
