using System.Buffers.Binary;
using System.Text;

namespace Kestrun;

/// <summary>Remembers short texts by their bytes, for names and the like come again and again.</summary>
internal sealed class SpTexts
{
    private const int LONGEST = 64;
    private const int SLOT_BITS = 10;

    private readonly (byte[] Bytes, string Text)[] mKnown = new (byte[], string)[1 << SLOT_BITS];

    public string Get(ReadOnlySpan<byte> utf8)
    {
        if (utf8.Length > LONGEST)
            return Encoding.UTF8.GetString(utf8);
        ref (byte[] Bytes, string Text) known = ref mKnown[SlotOf(utf8)];
        if (known.Text is null || !utf8.SequenceEqual(known.Bytes))
            known = (utf8.ToArray(), Encoding.UTF8.GetString(utf8));
        return known.Text;
    }

    /// <summary>Both ends of a text tell it from most others.</summary>
    private static int SlotOf(ReadOnlySpan<byte> utf8)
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
                hash = hash << 8 ^ b;
        }

        return (int)(hash * 0x9E3779B97F4A7C15 >> 64 - SLOT_BITS);
    }
}
