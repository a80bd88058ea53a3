using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Which triangles of things that stand still are drawn together: those that are as far away, and on which shadows may fall or
/// none can. However many runs of indices such a group has, it takes one call.
/// </summary>
internal sealed class MeshRuns
{
    private const int LIGHTINGS = (int)Lighting.Dark + 1;

    private readonly List<(int First, int Count)> mAll = [];
    /// <summary>Of the mesh that is looked at; one for each distance and lighting.</summary>
    private readonly Group[] mGroups = [.. Enumerable.Range(0, SortKey.RINGS * LIGHTINGS).Select(_ => new Group())];

    public void Clear() => mAll.Clear();

    /// <param name="center">Around there it lies in the world.</param>
    public void Add(int ring, Lighting lighting, int first, int count, Vector3 center)
    {
        Group group = mGroups[ring * LIGHTINGS + (int)lighting];
        group.Center = center;
        if (group.Runs.Count > 0 && group.Runs[^1] is var last && last.First + last.Count == first)
            group.Runs[^1] = (last.First, last.Count + count);
        else
            group.Runs.Add((first, count));
    }

    /// <summary>Makes the next group of the mesh a part; false when there is none left.</summary>
    /// <param name="group">Where to go on; 0 at first.</param>
    public bool Take(ref int group, ref DrawPart part, out Vector3 center)
    {
        while (group < mGroups.Length && mGroups[group].Runs.Count == 0)
            group++;
        center = default;
        if (group == mGroups.Length)
            return false;
        List<(int First, int Count)> runs = mGroups[group].Runs;
        (part.First, part.Count, part.HasRuns) = (mAll.Count, runs.Count, true);
        part.Lighting = (Lighting)(group % LIGHTINGS);
        center = mGroups[group].Center;
        mAll.AddRange(runs);
        runs.Clear();
        return true;
    }

    public ReadOnlySpan<(int First, int Count)> Of(in DrawPart part) =>
        CollectionsMarshal.AsSpan(mAll).Slice(part.First, part.Count);

    private sealed class Group
    {
        public readonly List<(int First, int Count)> Runs = [];
        public Vector3 Center;
    }
}
