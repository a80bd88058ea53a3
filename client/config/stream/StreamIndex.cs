using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;

namespace Stream;

/// <summary>
/// The index of an open table: finds the entry of a key, and remembers which records have been decoded. The keys stay
/// bytes of the file until somebody asks for their text, so that opening a table of many thousand rows costs next to
/// nothing.
/// </summary>
public sealed class StreamIndex
{
    private readonly StreamCfgReader mReader;
    private readonly bool mIsArray;

    /// <summary>Where each entry lies in the file.</summary>
    private readonly int[] mEntries;

    /// <summary>A hash table with open addressing: entry number + 1, or 0 where it is free.</summary>
    private readonly int[] mSlots;

    private readonly bool[] mDecoded;

    internal StreamIndex(StreamCfgReader reader, bool isArray, int count, int position)
    {
        int head = isArray ? 9 : 5;
        if (count > 0 && (long)count * head > reader.Length)
            throw new InvalidDataException($"damaged table: {count} records don't fit into its {reader.Length} bytes");

        mReader = reader;
        mIsArray = isArray;
        mEntries = new int[Math.Max(count, 0)];
        mDecoded = new bool[mEntries.Length];
        mSlots = new int[BitOperations.RoundUpToPowerOf2((uint)(mEntries.Length * 3 / 2 + 1))];
        for (int i = 0; i < mEntries.Length; i++)
        {
            mEntries[i] = position;
            var key = KeyBytes(i);
            ref int slot = ref FindSlot(key);
            if (slot != 0)
                throw new InvalidDataException($"damaged table: the key '{KeyText(i)}' occurs twice");
            slot = i + 1;
            position += head + key.Length;
        }

        Left = mEntries.Length;
    }

    public int Count => mEntries.Length;

    /// <summary>How many records have not been decoded yet.</summary>
    public int Left { get; private set; }

    public IndexData this[int entry]
    {
        get
        {
            var key = KeyBytes(entry);
            return new IndexData(Position(entry), RowCount(entry), (byte)key.Length, Encoding.UTF8.GetString(key));
        }
    }

    /// <summary>The number of the key's entry, or -1.</summary>
    public int Find(string key)
    {
        const int MAX_KEY = byte.MaxValue;
        Span<byte> bytes = stackalloc byte[MAX_KEY];
        return Encoding.UTF8.TryGetBytes(key, bytes, out int length) ? FindSlot(bytes[..length]) - 1 : -1;
    }

    internal string KeyText(int entry) => Encoding.UTF8.GetString(KeyBytes(entry));

    internal int Position(int entry) => mReader.ReadInt32(mEntries[entry]);

    internal int RowCount(int entry) => mIsArray ? mReader.ReadInt32(mEntries[entry] + 4) : 0;

    internal bool IsDecoded(int entry) => mDecoded[entry];

    internal void MarkDecoded(int entry)
    {
        if (mDecoded[entry])
            return;
        mDecoded[entry] = true;
        Left--;
    }

    private ReadOnlySpan<byte> KeyBytes(int entry)
    {
        int lengthPos = mEntries[entry] + (mIsArray ? 8 : 4);
        return mReader.Bytes(lengthPos + 1, mReader.ReadByte(lengthPos));
    }

    /// <summary>The slot that holds the key, or the free one where it belongs.</summary>
    private ref int FindSlot(ReadOnlySpan<byte> key)
    {
        int mask = mSlots.Length - 1;
        int i = Hash(key) & mask;
        while (mSlots[i] != 0 && !KeyBytes(mSlots[i] - 1).SequenceEqual(key))
            i = (i + 1) & mask;
        return ref mSlots[i];
    }

    /// <summary>Keys are mostly short numbers, so eight bytes at a time cover them in one step.</summary>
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
            rest = rest << 8 | b;
        hash = (hash ^ rest) * FACTOR;
        return (int)(hash >> 32);
    }
}
