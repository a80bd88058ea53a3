using System.Buffers.Binary;
using System.Numerics;
using System.Runtime.CompilerServices;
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
        int to = output.Position;
        for (int from = 0; from < source.Length;)
        {
            ulong group = BinaryPrimitives.ReadUInt64LittleEndian(source[from..]);
            ulong marks = MarksOf(group);
            if (marks == LOWEST_BITS)
            {
                ReadOnlySpan<byte> run = source.Slice(from, CountRun(source[from..]) * GROUP);
                if (to + 2 + run.Length <= target.Length)
                {
                    target[to] = RUN;
                    target[to + 1] = (byte)(run.Length / GROUP - 1);
                    run.CopyTo(target[(to + 2)..]);
                }

                to += 2 + run.Length;
                from += run.Length;
                continue;
            }

            int filled = BitOperations.PopCount(marks);
            ulong bytes = Squeeze(group, marks);
            // Eight bytes are written in one go; the next group overwrites those that are too many.
            if (to + GROUP < target.Length)
            {
                ref byte at = ref target[to];
                at = FlagsOf(marks);
                Unsafe.WriteUnaligned(ref Unsafe.Add(ref at, 1), bytes);
            }
            else if (to + filled < target.Length)
            {
                target[to] = FlagsOf(marks);
                for (int i = 1; i <= filled; i++, bytes >>= 8)
                    target[to + i] = (byte)bytes;
            }

            to += 1 + filled;
            from += GROUP;
        }

        output.PositionAdd(to - output.Position);
        return !output.IsOverflow;
    }

    /// <returns>False when the input breaks off or the output is too small.</returns>
    public static bool Unpack(SpStream input, SpStream output)
    {
        ReadOnlySpan<byte> source = input.Buffer.AsSpan(input.Offset, input.Length);
        Span<byte> target = output.Buffer.AsSpan(0, output.Capacity);
        int to = output.Position;
        for (int from = 0; from < source.Length && to <= target.Length;)
        {
            byte flags = source[from++];
            if (flags == RUN)
            {
                int size = from < source.Length ? (source[from++] + 1) * GROUP : int.MaxValue;
                if (size > source.Length - from)
                    return false;
                if (to + size <= target.Length)
                    source.Slice(from, size).CopyTo(target[to..]);
                from += size;
                to += size;
                continue;
            }

            int filled = BitOperations.PopCount(flags);
            if (filled > source.Length - from)
                return false;
            if (to + GROUP <= target.Length)
            {
                ulong group = Spread(ReadUpTo8(source[from..]), MarksOf(flags));
                BinaryPrimitives.WriteUInt64LittleEndian(target[to..], group);
            }

            from += filled;
            to += GROUP;
        }

        output.PositionAdd(to - output.Position);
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
            BitOperations.PopCount(MarksOf(BinaryPrimitives.ReadUInt64LittleEndian(source[(count * GROUP)..])))
                >= NEARLY_FULL)
            count++;
        return count;
    }

    /// <summary>The lowest bit of each byte that isn't zero.</summary>
    private static ulong MarksOf(ulong group)
    {
        const ulong LOW_SEVEN = 0x7F7F7F7F7F7F7F7F;
        return ((group & LOW_SEVEN) + LOW_SEVEN | group) >> 7 & LOWEST_BITS;
    }

    /// <summary>A bit for each marked byte, the first byte's lowest.</summary>
    private static byte FlagsOf(ulong marks) => (byte)(marks * 0x0102040810204080 >> 56);

    /// <summary>The opposite of <see cref="FlagsOf"/>.</summary>
    private static ulong MarksOf(byte flags)
    {
        const ulong ONE_BIT_EACH = 0x8040201008040201;
        return Bmi2.X64.IsSupported
            ? Bmi2.X64.ParallelBitDeposit(flags, LOWEST_BITS)
            : MarksOf(flags * LOWEST_BITS & ONE_BIT_EACH);
    }

    /// <summary>Moves the marked bytes together.</summary>
    private static ulong Squeeze(ulong group, ulong marks)
    {
        if (Bmi2.X64.IsSupported)
            return Bmi2.X64.ParallelBitExtract(group, marks * 0xFF);
        ulong squeezed = 0;
        for (int shift = 0; marks != 0; marks &= marks - 1, shift += 8)
            squeezed |= (group >> BitOperations.TrailingZeroCount(marks) & 0xFF) << shift;
        return squeezed;
    }

    /// <summary>Moves the bytes back to where they were.</summary>
    private static ulong Spread(ulong bytes, ulong marks)
    {
        if (Bmi2.X64.IsSupported)
            return Bmi2.X64.ParallelBitDeposit(bytes, marks * 0xFF);
        ulong group = 0;
        for (; marks != 0; marks &= marks - 1, bytes >>= 8)
            group |= (bytes & 0xFF) << BitOperations.TrailingZeroCount(marks);
        return group;
    }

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
