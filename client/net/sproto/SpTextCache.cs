using System.Buffers.Binary;
using System.Text;

namespace Kestrun;

/// <summary>
/// A cache that returns a text for its UTF-8 bytes. It contains short texts, because many of them, such as names, are
/// received again and again.
/// </summary>
internal sealed class SpTextCache
{
    private const int MAX_LENGTH = 64;
    private const int SLOT_BITS = 10;
    /// <summary>A product with this number is well mixed in its highest bits, which become the slot.</summary>
    private const ulong HASH_FACTOR = 0x9E3779B97F4A7C15;

    private readonly (byte[] Bytes, string Text)[] mSlots = new (byte[], string)[1 << SLOT_BITS];

    public string Get(ReadOnlySpan<byte> utf8)
    {
        if (utf8.Length > MAX_LENGTH)
            return Encoding.UTF8.GetString(utf8);
        ref (byte[] Bytes, string Text) slot = ref mSlots[GetSlot(utf8)];
        if (slot.Text is null || !utf8.SequenceEqual(slot.Bytes))
            slot = (utf8.ToArray(), Encoding.UTF8.GetString(utf8));
        return slot.Text;
    }

    /// <summary>
    /// Returns the slot for a text. The hash uses only the beginning, the end and the length, which differ for most
    /// texts.
    /// </summary>
    private static int GetSlot(ReadOnlySpan<byte> utf8)
    {
        ulong hash = (ulong)utf8.Length;
        if (utf8.Length >= sizeof(ulong))
        {
            hash += BinaryPrimitives.ReadUInt64LittleEndian(utf8) * 31;
            hash ^= BinaryPrimitives.ReadUInt64LittleEndian(utf8[^sizeof(ulong)..]);
        }
        else
        {
            foreach (byte b in utf8)
                hash = (hash << 8) ^ b;
        }

        // The highest bits of the product depend on all bits of the hash.
        return (int)((hash * HASH_FACTOR) >> (64 - SLOT_BITS));
    }
}
