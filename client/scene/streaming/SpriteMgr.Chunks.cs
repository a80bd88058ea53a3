using System.Numerics;

namespace Kestrun;

/// <content>The square chunks into which the ground is divided, and which of them are needed.</content>
public sealed partial class SpriteMgr
{
    private const float CHUNKS_PER_METRE = 1 / 16f;
    /// <summary>
    /// The highest index of a column or row. The limit keeps the distance between any two chunks within the range of an
    /// int.
    /// </summary>
    private const int MAX_CHUNK_INDEX = 1 << 24;

    /// <summary>The position of a chunk: x is its column along the X axis, y is its row along the Z axis.</summary>
    public readonly record struct IntPair(int x, int y)
    {
        public static readonly IntPair None = new(int.MaxValue, int.MaxValue);

        public override int GetHashCode() => x ^ y;
    }

    public readonly record struct ChunkRect(int x, int z, int sizeX, int sizeZ)
    {
        /// <summary>True if both rectangles have a common chunk. An empty rectangle never overlaps another.</summary>
        public bool Overlap(ChunkRect other)
        {
            if (sizeX * sizeZ == 0 || other.sizeX * other.sizeZ == 0)
                return false;
            bool overlapsAlongX = x < other.x + other.sizeX && other.x < x + sizeX;
            bool overlapsAlongZ = z < other.z + other.sizeZ && other.z < z + sizeZ;
            return overlapsAlongX && overlapsAlongZ;
        }
    }

    public static IntPair WorldPosToChunkPos(Vector3 position) => new(ToChunkIndex(position.X), ToChunkIndex(position.Z));

    public static ChunkRect CalcBoundChunkRect(Vector3 center, Vector3 size)
    {
        IntPair first = WorldPosToChunkPos(center - size / 2);
        IntPair last = WorldPosToChunkPos(center + size / 2);
        return new ChunkRect(first.x, first.y, last.x - first.x + 1, last.y - first.y + 1);
    }

    public static bool IsNeighbourChunkPos(IntPair a, IntPair b) =>
        a != IntPair.None && b != IntPair.None && Math.Abs(a.x - b.x) <= 1 && Math.Abs(a.y - b.y) <= 1;

    /// <summary>Lists all chunks in the load range around a center, the nearest first.</summary>
    public void GetCurrentChunks(IntPair center, List<IntPair> needed)
    {
        needed.Clear();
        // Each ring is the border of a larger square around the center.
        for (int ring = 0; ring <= mChunkLoadParams.loadRange; ring++)
            for (int row = -ring; row <= ring; row++)
                for (int column = -ring; column <= ring; column++)
                    if (Math.Abs(row) == ring || Math.Abs(column) == ring)
                        needed.Add(new IntPair(center.x + column, center.y + row));
    }

    /// <summary>Lists the chunks that must be loaded and those that can be unloaded after the center has changed.</summary>
    public void GetCurrentChunks(IntPair center, IntPair lastCenter, List<IntPair> toLoad, List<IntPair> toUnload)
    {
        toLoad.Clear();
        toUnload.Clear();
        if (!mIsLoadRangeChanged && IsNeighbourChunkPos(center, lastCenter))
        {
            GetChangedStrips(center, lastCenter, toLoad, toUnload);
            return;
        }
        mIsLoadRangeChanged = false;
        GetCurrentChunks(center, toLoad);
        // Needed chunks that are already loaded stay as they are, so remove them from the list.
        for (int i = mLoadedChunks.Count - 1; i >= 0; i--)
        {
            bool isStillNeeded = toLoad.Remove(mLoadedChunks[i]);
            if (!isStillNeeded)
                toUnload.Add(mLoadedChunks[i]);
        }
    }

    private ChunkRect GetNeededRect(IntPair center)
    {
        int range = mChunkLoadParams.loadRange;
        return new ChunkRect(center.x - range, center.y - range, 2 * range + 1, 2 * range + 1);
    }

    /// <summary>
    /// Lists the changed chunks after a move to a neighbouring chunk: one strip ahead must be loaded, and one strip
    /// behind can be unloaded.
    /// </summary>
    private void GetChangedStrips(IntPair center, IntPair lastCenter, List<IntPair> toLoad, List<IntPair> toUnload)
    {
        int range = mChunkLoadParams.loadRange;
        // The center has moved to a neighbouring chunk, so each of these is -1, 0 or 1.
        int dx = center.x - lastCenter.x;
        int dy = center.y - lastCenter.y;
        if (dx != 0)
        {
            for (int i = -range; i <= range; i++)
            {
                toUnload.Add(new IntPair(lastCenter.x - range * dx, lastCenter.y + i));
                toLoad.Add(new IntPair(center.x + range * dx, center.y + i));
            }
        }
        if (dy != 0)
        {
            // After a diagonal move, the strips share a corner.
            for (int i = -range; i <= range; i++)
            {
                AddIfMissing(toUnload, new IntPair(lastCenter.x + i, lastCenter.y - range * dy));
                AddIfMissing(toLoad, new IntPair(center.x + i, center.y + range * dy));
            }
        }
    }

    /// <summary>
    /// Adds a chunk to a list, unless the list already contains it. After a diagonal move, the corner chunk belongs to
    /// both strips.
    /// </summary>
    private static void AddIfMissing(List<IntPair> chunks, IntPair chunk)
    {
        if (!chunks.Contains(chunk))
            chunks.Add(chunk);
    }

    private static int ToChunkIndex(float metres) =>
        (int)Math.Clamp(MathF.Floor(metres * CHUNKS_PER_METRE), -MAX_CHUNK_INDEX, MAX_CHUNK_INDEX);
}
