using System.Numerics;

namespace Kestrun;

/// <content>The squares into which the ground is cut, and which of them are needed.</content>
public sealed partial class SpriteMgr
{
    private const float CHUNKS_PER_METRE = 1 / 16f;
    /// <summary>The outermost column and row, wherever somebody looks. Ways between any two of them can be counted.</summary>
    private const int LAST = 1 << 24;

    /// <summary>Where a chunk lies: its column along x, its row along z.</summary>
    public readonly record struct IntPair(int x, int y)
    {
        public static readonly IntPair None = new(int.MaxValue, int.MaxValue);

        public override int GetHashCode() => x ^ y;
    }

    public readonly record struct ChunkRect(int x, int z, int sizeX, int sizeZ)
    {
        /// <summary>An empty one lies nowhere.</summary>
        public bool Overlap(ChunkRect other) =>
            sizeX * sizeZ != 0 && other.sizeX * other.sizeZ != 0 &&
            x < other.x + other.sizeX && other.x < x + sizeX && z < other.z + other.sizeZ && other.z < z + sizeZ;
    }

    public static IntPair WorldPosToChunkPos(Vector3 position) => new(ToChunk(position.X), ToChunk(position.Z));

    public static ChunkRect CalcBoundChunkRect(Vector3 center, Vector3 size)
    {
        IntPair first = WorldPosToChunkPos(center - size / 2), last = WorldPosToChunkPos(center + size / 2);
        return new ChunkRect(first.x, first.y, last.x - first.x + 1, last.y - first.y + 1);
    }

    public static bool IsNeighbourChunkPos(IntPair a, IntPair b) =>
        a != IntPair.None && b != IntPair.None && Math.Abs(a.x - b.x) <= 1 && Math.Abs(a.y - b.y) <= 1;

    /// <summary>The whole square around a chunk, the nearest first.</summary>
    public void GetCurrentChunks(IntPair center, List<IntPair> needed)
    {
        needed.Clear();
        for (int ring = 0; ring <= mChunkLoadParams.loadRange; ring++)
            for (int row = -ring; row <= ring; row++)
                for (int column = -ring; column <= ring; column++)
                    if (Math.Abs(row) == ring || Math.Abs(column) == ring)
                        needed.Add(new IntPair(center.x + column, center.y + row));
    }

    /// <summary>What a new middle asks for, and what it no longer needs.</summary>
    public void GetCurrentChunks(IntPair center, IntPair lastCenter, List<IntPair> toLoad, List<IntPair> toUnload)
    {
        toLoad.Clear();
        toUnload.Clear();
        if (!mIsLoadRangeChanged && IsNeighbourChunkPos(center, lastCenter))
        {
            GetStrips(center, lastCenter, toLoad, toUnload);
            return;
        }
        mIsLoadRangeChanged = false;
        GetCurrentChunks(center, toLoad);
        for (int i = mLoadedChunks.Count - 1; i >= 0; i--)
            if (!toLoad.Remove(mLoadedChunks[i]))
                toUnload.Add(mLoadedChunks[i]);
    }

    private ChunkRect Around(IntPair center)
    {
        int range = mChunkLoadParams.loadRange;
        return new ChunkRect(center.x - range, center.y - range, 2 * range + 1, 2 * range + 1);
    }

    /// <summary>A step to the side brings in a strip ahead, and leaves one behind.</summary>
    private void GetStrips(IntPair center, IntPair lastCenter, List<IntPair> toLoad, List<IntPair> toUnload)
    {
        int range = mChunkLoadParams.loadRange, dx = center.x - lastCenter.x, dy = center.y - lastCenter.y;
        for (int i = -range; i <= range && dx != 0; i++)
        {
            toUnload.Add(new IntPair(lastCenter.x - range * dx, lastCenter.y + i));
            toLoad.Add(new IntPair(center.x + range * dx, center.y + i));
        }
        for (int i = -range; i <= range && dy != 0; i++)
        {
            AddNew(toUnload, new IntPair(lastCenter.x + i, lastCenter.y - range * dy));
            AddNew(toLoad, new IntPair(center.x + i, center.y + range * dy));
        }
    }

    /// <summary>A step to two sides at once has a corner in both strips.</summary>
    private static void AddNew(List<IntPair> chunks, IntPair chunk)
    {
        if (!chunks.Contains(chunk))
            chunks.Add(chunk);
    }

    private static int ToChunk(float metres) => (int)Math.Clamp(MathF.Floor(metres * CHUNKS_PER_METRE), -LAST, LAST);
}
