using System.Buffers.Binary;

namespace Engine;

/// <summary>
/// Calculates the checksums with which zip archives protect their files. The engine compares them itself, because .NET
/// doesn't do that. Processes eight bytes at a time.
/// </summary>
internal static class Crc32
{
    private const uint POLYNOMIAL = 0xEDB88320;
    private const int STEP = 8;

    /// <summary>
    /// Precalculated values for each value that a byte can have at each of the eight positions in a step.
    /// </summary>
    private static readonly uint[] mTable = CreateTable();

    public static uint Compute(ReadOnlySpan<byte> bytes)
    {
        uint sum = uint.MaxValue;
        uint[] table = mTable;
        while (bytes.Length >= STEP)
        {
            // Each part of the table has 256 values. The first byte needs the last part, because seven others follow it.
            uint low = BinaryPrimitives.ReadUInt32LittleEndian(bytes) ^ sum;
            uint high = BinaryPrimitives.ReadUInt32LittleEndian(bytes[4..]);
            sum = table[0x700 + (byte)low] ^ table[0x600 + (byte)(low >> 8)] ^
                table[0x500 + (byte)(low >> 16)] ^ table[0x400 + (low >> 24)] ^
                table[0x300 + (byte)high] ^ table[0x200 + (byte)(high >> 8)] ^
                table[0x100 + (byte)(high >> 16)] ^ table[high >> 24];
            bytes = bytes[STEP..];
        }
        foreach (byte value in bytes)
            sum = table[(byte)(sum ^ value)] ^ (sum >> 8);
        return ~sum;
    }

    private static uint[] CreateTable()
    {
        var table = new uint[STEP * 256];
        for (uint value = 0; value < 256; value++)
        {
            uint sum = value;
            for (int bit = 0; bit < 8; bit++)
                sum = (sum & 1) != 0 ? (sum >> 1) ^ POLYNOMIAL : sum >> 1;
            table[value] = sum;
        }
        // Each further part of the table is for a byte that is followed by one more byte of the same step.
        for (int i = 256; i < table.Length; i++)
            table[i] = table[(byte)table[i - 256]] ^ (table[i - 256] >> 8);
        return table;
    }
}
