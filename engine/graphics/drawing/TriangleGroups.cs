using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Groups triangles of meshes that don't move: those at a similar distance with the same lighting are drawn together. A
/// group needs only one draw call, even if it consists of many ranges of indices.
/// </summary>
internal sealed class TriangleGroups
{
    private const int LIGHTING_COUNT = (int)Lighting.Dark + 1;

    private readonly List<(int First, int Count)> mRanges = [];
    /// <summary>The groups of the current mesh, one for each step of distance and each lighting.</summary>
    private readonly Group[] mGroups = [.. Enumerable.Range(0, SortKey.DISTANCE_STEPS * LIGHTING_COUNT).Select(_ => new Group())];

    public void Clear() => mRanges.Clear();

    /// <param name="center">The approximate centre of the triangles in world space.</param>
    public void Add(int distanceStep, Lighting lighting, int first, int count, Vector3 center)
    {
        Group group = mGroups[distanceStep * LIGHTING_COUNT + (int)lighting];
        // All triangles of a group are at a similar distance, so the last centre can stand for all of them.
        group.Center = center;
        if (group.Ranges.Count > 0)
        {
            (int lastFirst, int lastCount) = group.Ranges[^1];
            bool continuesLastRange = lastFirst + lastCount == first;
            if (continuesLastRange)
            {
                group.Ranges[^1] = (lastFirst, lastCount + count);
                return;
            }
        }
        group.Ranges.Add((first, count));
    }

    /// <summary>
    /// Turns the next group of the current mesh into a part for the draw list. Returns false if there is no group left.
    /// </summary>
    /// <param name="group">The group at which to continue the search; 0 for the first call.</param>
    public bool TryTakeGroup(ref int group, ref DrawPart part, out Vector3 center)
    {
        while (group < mGroups.Length && mGroups[group].Ranges.Count == 0)
            group++;
        center = default;
        if (group == mGroups.Length)
            return false;
        List<(int First, int Count)> ranges = mGroups[group].Ranges;
        part.First = mRanges.Count;
        part.Count = ranges.Count;
        part.HasRanges = true;
        // For each step of distance, there is one group for each lighting.
        part.Lighting = (Lighting)(group % LIGHTING_COUNT);
        center = mGroups[group].Center;
        mRanges.AddRange(ranges);
        // The group is empty for the next mesh. It also makes the next call continue with the following group.
        ranges.Clear();
        return true;
    }

    public ReadOnlySpan<(int First, int Count)> GetRanges(in DrawPart part) =>
        CollectionsMarshal.AsSpan(mRanges).Slice(part.First, part.Count);

    private sealed class Group
    {
        public readonly List<(int First, int Count)> Ranges = [];
        public Vector3 Center;
    }
}
