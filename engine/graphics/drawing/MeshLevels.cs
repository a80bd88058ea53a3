using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A body that bones move, with fewer and fewer triangles for those who see it from afar. A processor that draws would
/// otherwise spend most of its time for a crowd on triangles smaller than a pixel.
/// </summary>
internal sealed class MeshLevels
{
    /// <summary>How far the surface of each level strays, in the mesh's space.</summary>
    private static readonly float[] mErrors = [0.005f, 0.01f, 0.018f, 0.032f, 0.06f, 0.11f];

    private readonly List<int> mIndices = [];
    /// <summary>The runs of the first level's submeshes, then those of the next one's.</summary>
    private readonly List<(int First, int Count)> mRuns = [];
    private readonly int mSubmeshCount;

    private MeshLevels(Mesh mesh)
    {
        mSubmeshCount = mesh.SubmeshCount;
        for (int i = 0; i < mSubmeshCount; i++)
            First += mesh.GetTriangles(i).Length;
    }

    /// <summary>The triangles of all levels.</summary>
    public ReadOnlySpan<int> Indices => CollectionsMarshal.AsSpan(mIndices);
    /// <summary>Where they begin on the graphics card, behind the mesh's own.</summary>
    public int First { get; }

    /// <summary>Takes other threads some milliseconds. Null for a mesh that no bones move, or that isn't sound.</summary>
    public static Task<MeshLevels?>? Find(Mesh mesh)
    {
        int count = mesh.VertexCount;
        if (count == 0 || mesh.BoneWeights.Length != count || (mesh.Colors.Length > 0 && mesh.Colors.Length != count))
            return null;
        for (int i = 0; i < mesh.SubmeshCount; i++)
            if (mesh.GetTopology(i) != MeshTopology.Triangles || mesh.GetTriangles(i).Length % 3 != 0
                || !MeshUpload.AreValid(mesh.GetTriangles(i), count))
                return null;
        var levels = new MeshLevels(mesh);
        var thinner = new MeshThinner(mesh);
        return Task.Run(() =>
        {
            MeshLevels? found = null;
            Guard.Run(() => found = levels.Fill(thinner));
            return found;
        });
    }

    /// <summary>Those of a mesh whose submeshes are others', one after the other.</summary>
    /// <param name="parts">Each with the number that its first vertex has now.</param>
    public static Task<MeshLevels?>? Join(
        Mesh joined, List<(Task<MeshLevels?>? Levels, int Submesh, int FirstVertex)> parts)
    {
        if (parts.Exists(part => part.Levels is null))
            return null;
        var all = new MeshLevels(joined);
        return Task.WhenAll(parts.Select(part => part.Levels!)).ContinueWith(
            _ => all.Fill(parts), default, TaskContinuationOptions.OnlyOnRanToCompletion, TaskScheduler.Default);
    }

    /// <summary>
    /// A submesh's run on the graphics card, as coarse as may be; of length 0 where only all of its triangles will do.
    /// </summary>
    /// <param name="error">By how much its surface may stray, in the mesh's space.</param>
    public (int First, int Count) RunOf(int submesh, float error)
    {
        int level = mErrors.Length - 1;
        while (level >= 0 && mErrors[level] > error)
            level--;
        if (level < 0 || submesh >= mSubmeshCount)
            return default;
        (int first, int count) = mRuns[level * mSubmeshCount + submesh];
        return count == 0 ? default : (First + first, count);
    }

    private MeshLevels? Fill(MeshThinner thinner)
    {
        thinner.Begin();
        foreach (float error in mErrors)
        {
            thinner.Thin(error);
            for (int i = 0; i < mSubmeshCount; i++)
                Add(thinner.TrianglesOf(i), 0);
        }
        return this;
    }

    private MeshLevels? Fill(List<(Task<MeshLevels?>? Levels, int Submesh, int FirstVertex)> parts)
    {
        for (int level = 0; level < mErrors.Length; level++)
            foreach ((Task<MeshLevels?>? found, int submesh, int firstVertex) in parts)
            {
                if (found!.Result is not { } levels || submesh >= levels.mSubmeshCount)
                    return null;
                (int first, int count) = levels.mRuns[level * levels.mSubmeshCount + submesh];
                Add(levels.Indices.Slice(first, count), firstVertex);
            }
        return this;
    }

    private void Add(ReadOnlySpan<int> triangles, int firstVertex)
    {
        mRuns.Add((mIndices.Count, triangles.Length));
        foreach (int index in triangles)
            mIndices.Add(index + firstVertex);
    }
}
