using System.Buffers.Binary;

namespace Kestrun;

/// <summary>
/// An implementation of single DES (FIPS 46-3), which encrypts one block at a time. The login server requires this
/// cipher, although it is no longer secure. The implementation of .NET can't be used: it refuses some keys, and is
/// missing on systems that disable old ciphers.
/// </summary>
public sealed class DesCipher
{
    public const int BLOCK_SIZE = 8;

    private const int ROUNDS = 16;
    private const int BLOCK_BITS = 64;
    private const int HALF_BLOCK_BITS = 32;
    private const int HALF_KEY_BITS = 28;
    private const uint HALF_KEY_MASK = (1u << HALF_KEY_BITS) - 1;

    // All tables are those of the standard. They contain the position of the source bit for each bit of the result,
    // counted from the highest bit.

    private static ReadOnlySpan<byte> InitialPermutation =>
    [
        58, 50, 42, 34, 26, 18, 10, 2, 60, 52, 44, 36, 28, 20, 12, 4,
        62, 54, 46, 38, 30, 22, 14, 6, 64, 56, 48, 40, 32, 24, 16, 8,
        57, 49, 41, 33, 25, 17, 9, 1, 59, 51, 43, 35, 27, 19, 11, 3,
        61, 53, 45, 37, 29, 21, 13, 5, 63, 55, 47, 39, 31, 23, 15, 7,
    ];

    private static ReadOnlySpan<byte> FinalPermutation =>
    [
        40, 8, 48, 16, 56, 24, 64, 32, 39, 7, 47, 15, 55, 23, 63, 31,
        38, 6, 46, 14, 54, 22, 62, 30, 37, 5, 45, 13, 53, 21, 61, 29,
        36, 4, 44, 12, 52, 20, 60, 28, 35, 3, 43, 11, 51, 19, 59, 27,
        34, 2, 42, 10, 50, 18, 58, 26, 33, 1, 41, 9, 49, 17, 57, 25,
    ];

    private static ReadOnlySpan<byte> Expansion =>
    [
        32, 1, 2, 3, 4, 5, 4, 5, 6, 7, 8, 9, 8, 9, 10, 11, 12, 13, 12, 13, 14, 15, 16, 17,
        16, 17, 18, 19, 20, 21, 20, 21, 22, 23, 24, 25, 24, 25, 26, 27, 28, 29, 28, 29, 30, 31, 32, 1,
    ];

    private static ReadOnlySpan<byte> RoundPermutation =>
    [
        16, 7, 20, 21, 29, 12, 28, 17, 1, 15, 23, 26, 5, 18, 31, 10,
        2, 8, 24, 14, 32, 27, 3, 9, 19, 13, 30, 6, 22, 11, 4, 25,
    ];

    private static ReadOnlySpan<byte> PermutedChoice1 =>
    [
        57, 49, 41, 33, 25, 17, 9, 1, 58, 50, 42, 34, 26, 18, 10, 2, 59, 51, 43, 35, 27, 19, 11, 3, 60, 52, 44, 36,
        63, 55, 47, 39, 31, 23, 15, 7, 62, 54, 46, 38, 30, 22, 14, 6, 61, 53, 45, 37, 29, 21, 13, 5, 28, 20, 12, 4,
    ];

    private static ReadOnlySpan<byte> PermutedChoice2 =>
    [
        14, 17, 11, 24, 1, 5, 3, 28, 15, 6, 21, 10, 23, 19, 12, 4, 26, 8, 16, 7, 27, 20, 13, 2,
        41, 52, 31, 37, 47, 55, 30, 40, 51, 45, 33, 48, 44, 49, 39, 56, 34, 53, 46, 42, 50, 36, 29, 32,
    ];

    private static ReadOnlySpan<byte> KeyShifts => [1, 1, 2, 2, 2, 2, 2, 2, 1, 2, 2, 2, 2, 2, 2, 1];

    /// <summary>The eight substitution tables of the standard, each with four rows of sixteen columns.</summary>
    private static ReadOnlySpan<byte> SubstitutionBoxes =>
    [
        14, 4, 13, 1, 2, 15, 11, 8, 3, 10, 6, 12, 5, 9, 0, 7, 0, 15, 7, 4, 14, 2, 13, 1, 10, 6, 12, 11, 9, 5, 3, 8,
        4, 1, 14, 8, 13, 6, 2, 11, 15, 12, 9, 7, 3, 10, 5, 0, 15, 12, 8, 2, 4, 9, 1, 7, 5, 11, 3, 14, 10, 0, 6, 13,
        15, 1, 8, 14, 6, 11, 3, 4, 9, 7, 2, 13, 12, 0, 5, 10, 3, 13, 4, 7, 15, 2, 8, 14, 12, 0, 1, 10, 6, 9, 11, 5,
        0, 14, 7, 11, 10, 4, 13, 1, 5, 8, 12, 6, 9, 3, 2, 15, 13, 8, 10, 1, 3, 15, 4, 2, 11, 6, 7, 12, 0, 5, 14, 9,
        10, 0, 9, 14, 6, 3, 15, 5, 1, 13, 12, 7, 11, 4, 2, 8, 13, 7, 0, 9, 3, 4, 6, 10, 2, 8, 5, 14, 12, 11, 15, 1,
        13, 6, 4, 9, 8, 15, 3, 0, 11, 1, 2, 12, 5, 10, 14, 7, 1, 10, 13, 0, 6, 9, 8, 7, 4, 15, 14, 3, 11, 5, 2, 12,
        7, 13, 14, 3, 0, 6, 9, 10, 1, 2, 8, 5, 11, 12, 4, 15, 13, 8, 11, 5, 6, 15, 0, 3, 4, 7, 2, 12, 1, 10, 14, 9,
        10, 6, 9, 0, 12, 11, 7, 13, 15, 1, 3, 14, 5, 2, 8, 4, 3, 15, 0, 6, 10, 1, 13, 8, 9, 4, 5, 11, 12, 7, 2, 14,
        2, 12, 4, 1, 7, 10, 11, 6, 8, 5, 3, 15, 13, 0, 14, 9, 14, 11, 2, 12, 4, 7, 13, 1, 5, 0, 15, 10, 3, 9, 8, 6,
        4, 2, 1, 11, 10, 13, 7, 8, 15, 9, 12, 5, 6, 3, 0, 14, 11, 8, 12, 7, 1, 14, 2, 13, 6, 15, 0, 9, 10, 4, 5, 3,
        12, 1, 10, 15, 9, 2, 6, 8, 0, 13, 3, 4, 14, 7, 5, 11, 10, 15, 4, 2, 7, 12, 9, 5, 6, 1, 13, 14, 0, 11, 3, 8,
        9, 14, 15, 5, 2, 8, 12, 3, 7, 0, 4, 10, 1, 13, 11, 6, 4, 3, 2, 12, 9, 5, 15, 10, 11, 14, 1, 7, 6, 0, 8, 13,
        4, 11, 2, 14, 15, 0, 8, 13, 3, 12, 9, 7, 5, 10, 6, 1, 13, 0, 11, 7, 4, 9, 1, 10, 14, 3, 5, 12, 2, 15, 8, 6,
        1, 4, 11, 13, 12, 3, 7, 14, 10, 15, 6, 8, 0, 5, 9, 2, 6, 11, 13, 8, 1, 4, 10, 7, 9, 5, 0, 15, 14, 2, 3, 12,
        13, 2, 8, 4, 6, 15, 11, 1, 10, 9, 3, 14, 5, 0, 12, 7, 1, 15, 13, 8, 10, 3, 7, 4, 12, 5, 6, 11, 0, 14, 9, 2,
        7, 11, 4, 1, 9, 12, 14, 2, 0, 6, 10, 13, 15, 3, 5, 8, 2, 1, 14, 7, 4, 10, 8, 13, 15, 12, 9, 0, 3, 5, 6, 11,
    ];

    private readonly ulong[] mRoundKeys = new ulong[ROUNDS];

    public DesCipher(ReadOnlySpan<byte> key)
    {
        ulong keyBits = Permute(BinaryPrimitives.ReadUInt64BigEndian(key), BLOCK_BITS, PermutedChoice1);
        uint left = (uint)(keyBits >> HALF_KEY_BITS);
        uint right = (uint)(keyBits & HALF_KEY_MASK);
        for (int i = 0; i < ROUNDS; i++)
        {
            left = Rotate(left, KeyShifts[i]);
            right = Rotate(right, KeyShifts[i]);
            ulong rotatedBits = ((ulong)left << HALF_KEY_BITS) | right;
            mRoundKeys[i] = Permute(rotatedBits, 2 * HALF_KEY_BITS, PermutedChoice2);
        }
    }

    /// <summary>Encrypts one block in place.</summary>
    public void Encrypt(Span<byte> block) => Crypt(block, decrypt: false);

    public void Decrypt(Span<byte> block) => Crypt(block, decrypt: true);

    private void Crypt(Span<byte> block, bool decrypt)
    {
        ulong bits = Permute(BinaryPrimitives.ReadUInt64BigEndian(block), BLOCK_BITS, InitialPermutation);
        uint left = (uint)(bits >> HALF_BLOCK_BITS);
        uint right = (uint)bits;
        for (int i = 0; i < ROUNDS; i++)
        {
            // Decryption is the same calculation with the round keys in reverse order.
            ulong key = mRoundKeys[decrypt ? ROUNDS - 1 - i : i];
            (left, right) = (right, left ^ ComputeRound(right, key));
        }

        // The standard exchanges the halves once more at the end.
        ulong result = ((ulong)right << HALF_BLOCK_BITS) | left;
        BinaryPrimitives.WriteUInt64BigEndian(block, Permute(result, BLOCK_BITS, FinalPermutation));
    }

    private static uint ComputeRound(uint half, ulong key)
    {
        ulong input = Permute(half, HALF_BLOCK_BITS, Expansion) ^ key;
        uint output = 0;
        for (int box = 0; box < 8; box++)
        {
            // Each box replaces six of the 48 bits by four, beginning with the highest ones. The outer two of the six
            // bits choose the row, the inner four the column.
            int sixBits = (int)(input >> (42 - 6 * box)) & 63;
            int row = ((sixBits >> 4) & 2) | (sixBits & 1);
            int column = (sixBits >> 1) & 15;
            output = (output << 4) | SubstitutionBoxes[box * 64 + row * 16 + column];
        }

        return (uint)Permute(output, HALF_BLOCK_BITS, RoundPermutation);
    }

    private static uint Rotate(uint half, int count) =>
        ((half << count) | (half >> (HALF_KEY_BITS - count))) & HALF_KEY_MASK;

    /// <summary>Builds a number from the bits of another one, as a table of the standard says.</summary>
    /// <param name="width">The number of bits that the source has.</param>
    private static ulong Permute(ulong bits, int width, ReadOnlySpan<byte> sources)
    {
        ulong result = 0;
        foreach (byte source in sources)
        {
            // The tables count from 1, beginning with the highest bit.
            ulong bit = (bits >> (width - source)) & 1;
            result = (result << 1) | bit;
        }

        return result;
    }
}
