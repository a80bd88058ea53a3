using System.Buffers.Binary;
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics.X86;

namespace Kestrun;

/// <summary>
/// Packs messages by leaving out their many zero bytes. For each group of 8 bytes, one byte marks which of them aren't
/// zero, and only these follow. Groups without zeros are stored together behind 0xFF and their number minus one.
/// </summary>
public static class SpPacker
{
    private const int GROUP_SIZE = 8;
    private const byte RUN_MARK = 0xFF;
    private const int MAX_RUN_GROUPS = 256;
    /// <summary>A group with at least this many bytes that aren't zero can continue a run of full groups.</summary>
    private const int MIN_RUN_BYTES = 6;
    /// <summary>The lowest bit of each byte.</summary>
    private const ulong LOWEST_BITS = 0x0101010101010101;

    /// <returns>False if the output is too small.</returns>
    public static bool Pack(SpStream input, SpStream output)
    {
        int length = PadToGroupsAndGetLength(input);
        ReadOnlySpan<byte> source = input.Buffer.AsSpan(input.Offset, length);
        Span<byte> target = output.Buffer.AsSpan(0, output.Capacity);
        int to = output.Position;
        int from = 0;
        while (from < source.Length)
        {
            ulong group = BinaryPrimitives.ReadUInt64LittleEndian(source[from..]);
            ulong marks = MarkNonZeroBytes(group);
            bool isFullGroup = marks == LOWEST_BITS;
            if (isFullGroup)
            {
                ReadOnlySpan<byte> run = source.Slice(from, CountRunGroups(source[from..]) * GROUP_SIZE);
                if (to + 2 + run.Length <= target.Length)
                {
                    target[to] = RUN_MARK;
                    target[to + 1] = (byte)(run.Length / GROUP_SIZE - 1);
                    run.CopyTo(target[(to + 2)..]);
                }

                to += 2 + run.Length;
                from += run.Length;
                continue;
            }

            int filled = BitOperations.PopCount(marks);
            ulong bytes = RemoveZeroBytes(group, marks);
            // Always write eight bytes. The next group overwrites those that aren't needed.
            if (to + GROUP_SIZE < target.Length)
            {
                ref byte flags = ref target[to];
                flags = GetFlags(marks);
                Unsafe.WriteUnaligned(ref Unsafe.Add(ref flags, 1), bytes);
            }
            else if (to + filled < target.Length)
            {
                target[to] = GetFlags(marks);
                for (int i = 0; i < filled; i++)
                    target[to + 1 + i] = (byte)(bytes >> 8 * i);
            }

            to += 1 + filled;
            from += GROUP_SIZE;
        }

        output.PositionAdd(to - output.Position);
        return !output.IsOverflow;
    }

    /// <returns>False if the input is incomplete or the output is too small.</returns>
    public static bool Unpack(SpStream input, SpStream output)
    {
        ReadOnlySpan<byte> source = input.Buffer.AsSpan(input.Offset, input.Length);
        Span<byte> target = output.Buffer.AsSpan(0, output.Capacity);
        int to = output.Position;
        int from = 0;
        // If the output is too small, "to" moves beyond its end. This ends the loop, and the result is false.
        while (from < source.Length && to <= target.Length)
        {
            byte flags = source[from++];
            if (flags == RUN_MARK)
            {
                if (from == source.Length)
                    return false;
                int groupCount = source[from++] + 1;
                int size = groupCount * GROUP_SIZE;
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
            if (to + GROUP_SIZE <= target.Length)
            {
                ulong group = RestoreZeroBytes(ReadUpTo8(source[from..]), ExpandFlags(flags));
                BinaryPrimitives.WriteUInt64LittleEndian(target[to..], group);
            }

            from += filled;
            to += GROUP_SIZE;
        }

        output.PositionAdd(to - output.Position);
        return !output.IsOverflow;
    }

    /// <summary>Fills the last group of the content with zeros.</summary>
    /// <returns>The new length of the content.</returns>
    private static int PadToGroupsAndGetLength(SpStream input)
    {
        int length = (input.Length + GROUP_SIZE - 1) / GROUP_SIZE * GROUP_SIZE;
        int missing = length - input.Length;
        if (missing == 0)
            return length;
        if (input.Tail + missing > input.Capacity)
            input.ResizeBuffer(offset: 0, length, input.Length, fill: true);
        input.Buffer.AsSpan(input.Tail, missing).Clear();
        return length;
    }

    /// <summary>Returns how many groups belong to the run that begins with the first group.</summary>
    private static int CountRunGroups(ReadOnlySpan<byte> source)
    {
        // The first group is full. The next ones may contain a few zeros.
        int count = 1;
        while (count < MAX_RUN_GROUPS && (count + 1) * GROUP_SIZE <= source.Length)
        {
            ulong group = BinaryPrimitives.ReadUInt64LittleEndian(source[(count * GROUP_SIZE)..]);
            int filled = BitOperations.PopCount(MarkNonZeroBytes(group));
            if (filled < MIN_RUN_BYTES)
                break;
            count++;
        }

        return count;
    }

    /// <summary>Marks each byte that isn't zero by setting the lowest bit of the same byte in the result.</summary>
    private static ulong MarkNonZeroBytes(ulong group)
    {
        const ulong LOW_SEVEN = 0x7F7F7F7F7F7F7F7F;
        // The addition sets the highest bit of each byte whose other seven bits aren't all zero.
        ulong highestBits = ((group & LOW_SEVEN) + LOW_SEVEN) | group;
        return (highestBits >> 7) & LOWEST_BITS;
    }

    /// <summary>Combines the marks of eight bytes into one byte. Its lowest bit stands for the first byte.</summary>
    private static byte GetFlags(ulong marks) => (byte)((marks * 0x0102040810204080) >> 56);

    /// <summary>Reverses <see cref="GetFlags"/>.</summary>
    private static ulong ExpandFlags(byte flags)
    {
        const ulong ONE_BIT_EACH = 0x8040201008040201;
        return Bmi2.X64.IsSupported
            ? Bmi2.X64.ParallelBitDeposit(flags, LOWEST_BITS)
            : MarkNonZeroBytes((flags * LOWEST_BITS) & ONE_BIT_EACH);
    }

    /// <summary>Moves the marked bytes together, without gaps.</summary>
    private static ulong RemoveZeroBytes(ulong group, ulong marks)
    {
        // The marks have only the lowest bit of each byte that isn't zero. Times 0xFF, they have all bits of these
        // bytes.
        if (Bmi2.X64.IsSupported)
            return Bmi2.X64.ParallelBitExtract(group, marks * 0xFF);

        ulong bytes = 0;
        int shift = 0;
        while (marks != 0)
        {
            bytes |= ((group >> BitOperations.TrailingZeroCount(marks)) & 0xFF) << shift;
            shift += 8;
            marks = RemoveLowestMark(marks);
        }

        return bytes;
    }

    /// <summary>Moves the bytes back to their marked positions.</summary>
    private static ulong RestoreZeroBytes(ulong bytes, ulong marks)
    {
        // The marks have only the lowest bit of each byte that isn't zero. Times 0xFF, they have all bits of these
        // bytes.
        if (Bmi2.X64.IsSupported)
            return Bmi2.X64.ParallelBitDeposit(bytes, marks * 0xFF);

        ulong group = 0;
        while (marks != 0)
        {
            group |= (bytes & 0xFF) << BitOperations.TrailingZeroCount(marks);
            bytes >>= 8;
            marks = RemoveLowestMark(marks);
        }

        return group;
    }

    private static ulong RemoveLowestMark(ulong marks) => marks & (marks - 1);

    private static ulong ReadUpTo8(ReadOnlySpan<byte> source)
    {
        if (source.Length >= GROUP_SIZE)
            return BinaryPrimitives.ReadUInt64LittleEndian(source);
        ulong bytes = 0;
        for (int i = 0; i < source.Length; i++)
            bytes |= (ulong)source[i] << 8 * i;
        return bytes;
    }
}
