using System.Buffers.Binary;
using System.Numerics;
using System.Runtime.Intrinsics.X86;

namespace Kestrun;

/// <summary>
/// Leaves out the many zero bytes of messages. Of each group of 8 bytes one byte tells which aren't zero, and these
/// follow; groups without zeros stand together behind 0xFF and their number less one.
/// </summary>
public static class SpPacker
{
    private const int GROUP = 8;
    private const byte RUN = 0xFF;
    private const int LONGEST_RUN = 256;
    /// <summary>A group with so few zeros joins a run that has begun.</summary>
    private const int NEARLY_FULL = 6;
    private const ulong LOWEST_BITS = 0x0101010101010101;

    /// <returns>False when the output is too small.</returns>
    public static bool Pack(SpStream input, SpStream output)
    {
        int length = Pad(input);
        ReadOnlySpan<byte> source = input.Buffer.AsSpan(input.Offset, length);
        Span<byte> target = output.Buffer.AsSpan(0, output.Capacity);
        int at = output.Position;
        while (source.Length > 0)
        {
            ulong group = BinaryPrimitives.ReadUInt64LittleEndian(source);
            byte flags = FlagsOf(group);
            if (flags == RUN)
            {
                int count = CountRun(source);
                int size = count * GROUP;
                if (at + 2 + size <= target.Length)
                {
                    target[at] = RUN;
                    target[at + 1] = (byte)(count - 1);
                    source[..size].CopyTo(target[(at + 2)..]);
                }

                at += 2 + size;
                source = source[size..];
                continue;
            }

            // Eight bytes are written in one go; the next group overwrites those that are too many.
            if (at + 1 + GROUP <= target.Length)
            {
                target[at] = flags;
                BinaryPrimitives.WriteUInt64LittleEndian(target[(at + 1)..], Squeeze(group, flags));
            }
            else if (at + 1 + BitOperations.PopCount(flags) <= target.Length)
            {
                target[at] = flags;
                ulong bytes = Squeeze(group, flags);
                for (int i = 0; i < BitOperations.PopCount(flags); i++)
                    target[at + 1 + i] = (byte)(bytes >> 8 * i);
            }

            at += 1 + BitOperations.PopCount(flags);
            source = source[GROUP..];
        }

        output.PositionAdd(at - output.Position);
        return !output.IsOverflow;
    }

    /// <returns>False when the input breaks off or the output is too small.</returns>
    public static bool Unpack(SpStream input, SpStream output)
    {
        ReadOnlySpan<byte> source = input.Buffer.AsSpan(input.Offset, input.Length);
        Span<byte> target = output.Buffer.AsSpan(0, output.Capacity);
        int at = output.Position;
        while (source.Length > 0)
        {
            byte flags = source[0];
            source = source[1..];
            int taken;
            int made = GROUP;
            if (flags == RUN)
            {
                if (source.Length == 0)
                    return false;
                made = taken = (source[0] + 1) * GROUP;
                source = source[1..];
                if (taken > source.Length)
                    return false;
                if (at + made <= target.Length)
                    source[..taken].CopyTo(target[at..]);
            }
            else
            {
                taken = BitOperations.PopCount(flags);
                if (taken > source.Length)
                    return false;
                if (at + made <= target.Length)
                    BinaryPrimitives.WriteUInt64LittleEndian(target[at..], Spread(ReadUpTo8(source), flags));
            }

            source = source[taken..];
            at += made;
            if (at > target.Length)
                break;
        }

        output.PositionAdd(at - output.Position);
        return !output.IsOverflow;
    }

    /// <summary>Fills the last group of the content up with zeros.</summary>
    private static int Pad(SpStream input)
    {
        int length = (input.Length + GROUP - 1) / GROUP * GROUP;
        int missing = length - input.Length;
        if (missing == 0)
            return length;
        if (input.Tail + missing > input.Capacity)
            input.ResizeBuffer(0, length, input.Length, fill: true);
        input.Buffer.AsSpan(input.Tail, missing).Clear();
        return length;
    }

    private static int CountRun(ReadOnlySpan<byte> source)
    {
        int count = 1;
        while (count < LONGEST_RUN && (count + 1) * GROUP <= source.Length &&
            BitOperations.PopCount(FlagsOf(BinaryPrimitives.ReadUInt64LittleEndian(source[(count * GROUP)..])))
                >= NEARLY_FULL)
            count++;
        return count;
    }

    /// <summary>A bit for each byte that isn't zero, the first byte's lowest.</summary>
    private static byte FlagsOf(ulong group)
    {
        const ulong LOW_SEVEN = 0x7F7F7F7F7F7F7F7F;
        ulong filled = ((group & LOW_SEVEN) + LOW_SEVEN | group) >> 7 & LOWEST_BITS;
        return (byte)(filled * 0x0102040810204080 >> 56);
    }

    /// <summary>Moves the bytes that aren't zero together.</summary>
    private static ulong Squeeze(ulong group, byte flags)
    {
        if (Bmi2.X64.IsSupported)
            return Bmi2.X64.ParallelBitExtract(group, MaskOf(flags));
        ulong squeezed = 0;
        int shift = 0;
        for (uint left = flags; left != 0; left &= left - 1, shift += 8)
            squeezed |= (group >> 8 * BitOperations.TrailingZeroCount(left) & 0xFF) << shift;
        return squeezed;
    }

    /// <summary>Moves the bytes back to where they were.</summary>
    private static ulong Spread(ulong bytes, byte flags)
    {
        if (Bmi2.X64.IsSupported)
            return Bmi2.X64.ParallelBitDeposit(bytes, MaskOf(flags));
        ulong group = 0;
        for (uint left = flags; left != 0; left &= left - 1, bytes >>= 8)
            group |= (bytes & 0xFF) << 8 * BitOperations.TrailingZeroCount(left);
        return group;
    }

    private static ulong MaskOf(byte flags) => Bmi2.X64.ParallelBitDeposit(flags, LOWEST_BITS) * 0xFF;

    private static ulong ReadUpTo8(ReadOnlySpan<byte> source)
    {
        if (source.Length >= GROUP)
            return BinaryPrimitives.ReadUInt64LittleEndian(source);
        ulong bytes = 0;
        for (int i = 0; i < source.Length; i++)
            bytes |= (ulong)source[i] << 8 * i;
        return bytes;
    }
}
