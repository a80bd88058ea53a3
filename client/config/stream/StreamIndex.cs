using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;

namespace Stream;

/// <summary>
/// The index of an open table. It finds the entry of a key and remembers which records have been decoded. Keys remain
/// bytes of the file until their text is requested, so that even a table with many thousand rows opens quickly.
/// </summary>
public sealed class StreamIndex
{
    // An entry in the file consists of the position of the key's first row (4 bytes), in array tables the number of rows
    // (4 bytes), the length of the key (1 byte) and the key itself.
    private const int ROW_COUNT_OFFSET = 4;
    private const int KEY_LENGTH_OFFSET = 4;
    private const int KEY_LENGTH_OFFSET_IN_ARRAYS = 8;

    private readonly StreamCfgReader mReader;
    private readonly bool mIsArray;

    /// <summary>The position of each entry in the file.</summary>
    private readonly int[] mEntryPositions;

    /// <summary>
    /// A hash table with open addressing. Each slot holds the number of an entry plus 1, or 0 if the slot is free.
    /// </summary>
    private readonly int[] mSlots;

    private readonly bool[] mDecoded;

    internal StreamIndex(StreamCfgReader reader, bool isArray, int count, int position)
    {
        mReader = reader;
        mIsArray = isArray;
        int sizeWithoutKey = KeyLengthOffset + 1;
        if (count > 0 && (long)count * sizeWithoutKey > reader.Length)
            throw new InvalidDataException($"damaged table: {count} records don't fit into its {reader.Length} bytes");

        mEntryPositions = new int[Math.Max(count, 0)];
        mDecoded = new bool[mEntryPositions.Length];
        // At least a third of the slots stays free, so that a search finds its end soon.
        mSlots = new int[BitOperations.RoundUpToPowerOf2((uint)(mEntryPositions.Length * 3 / 2 + 1))];
        for (int i = 0; i < mEntryPositions.Length; i++)
        {
            mEntryPositions[i] = position;
            var key = GetKeyBytes(i);
            ref int slot = ref FindSlot(key);
            if (slot != 0)
                throw new InvalidDataException($"damaged table: the key '{GetKeyText(i)}' occurs twice");
            slot = i + 1;
            position += sizeWithoutKey + key.Length;
        }

        UndecodedCount = mEntryPositions.Length;
    }

    public int Count => mEntryPositions.Length;

    private int KeyLengthOffset => mIsArray ? KEY_LENGTH_OFFSET_IN_ARRAYS : KEY_LENGTH_OFFSET;

    /// <summary>The number of records that haven't been decoded yet.</summary>
    public int UndecodedCount { get; private set; }

    public IndexData this[int entry]
    {
        get
        {
            var key = GetKeyBytes(entry);
            return new IndexData(GetPosition(entry), GetRowCount(entry), (byte)key.Length, Encoding.UTF8.GetString(key));
        }
    }

    /// <summary>Returns the number of the key's entry, or -1 if there is none.</summary>
    public int Find(string key)
    {
        const int MAX_KEY_LENGTH = byte.MaxValue;
        Span<byte> bytes = stackalloc byte[MAX_KEY_LENGTH];
        if (!Encoding.UTF8.TryGetBytes(key, bytes, out int length))
            return -1;
        // A slot holds the number of the entry plus 1, so a free slot results in -1.
        return FindSlot(bytes[..length]) - 1;
    }

    internal string GetKeyText(int entry) => Encoding.UTF8.GetString(GetKeyBytes(entry));

    internal int GetPosition(int entry) => mReader.ReadInt32(mEntryPositions[entry]);

    internal int GetRowCount(int entry) => mIsArray ? mReader.ReadInt32(mEntryPositions[entry] + ROW_COUNT_OFFSET) : 0;

    internal bool IsDecoded(int entry) => mDecoded[entry];

    internal void MarkDecoded(int entry)
    {
        if (mDecoded[entry])
            return;
        mDecoded[entry] = true;
        UndecodedCount--;
    }

    private ReadOnlySpan<byte> GetKeyBytes(int entry)
    {
        int lengthPos = mEntryPositions[entry] + KeyLengthOffset;
        int length = mReader.ReadByte(lengthPos);
        return mReader.GetBytes(lengthPos + 1, length);
    }

    /// <summary>Returns the slot that holds the key or, if there is none, the free slot in which to put it.</summary>
    private ref int FindSlot(ReadOnlySpan<byte> key)
    {
        int mask = mSlots.Length - 1;
        int i = Hash(key) & mask;
        while (mSlots[i] != 0 && !GetKeyBytes(mSlots[i] - 1).SequenceEqual(key))
            i = (i + 1) & mask;
        return ref mSlots[i];
    }

    /// <summary>
    /// Calculates a hash from eight bytes at a time. Most keys are short numbers, so one step is enough for them.
    /// </summary>
    private static int Hash(ReadOnlySpan<byte> key)
    {
        const ulong FACTOR = 0x9E3779B97F4A7C15;
        ulong hash = (ulong)key.Length;
        while (key.Length >= 8)
        {
            hash = (hash ^ MemoryMarshal.Read<ulong>(key)) * FACTOR;
            key = key[8..];
        }

        ulong rest = 0;
        foreach (byte b in key)
            rest = (rest << 8) | b;
        hash = (hash ^ rest) * FACTOR;
        return (int)(hash >> 32);
    }
}
