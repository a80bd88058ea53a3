using System.Buffers.Binary;
using System.Numerics;
using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>
/// The cryptography of the handshakes with the login server and the logic server. It must produce the same bytes as the
/// code of the servers. Client and server can recognise each other with it, but its keys are too short to protect a
/// secret. All values have 8 bytes, little-endian. An empty array means that there is no value.
/// </summary>
public static class HandshakeCrypt
{
    /// <summary>The Diffie-Hellman prime, 2^64 − 59.</summary>
    public const ulong P = 18446744073709551557;

    private const ulong GENERATOR = 5;
    private const int VALUE_SIZE = 8;
    private const byte PADDING_START = 0x80;

    /// <summary>The constants that MD5 adds in its 64 steps.</summary>
    private static readonly uint[] mSines =
        [.. Enumerable.Range(1, 64).Select(i => (uint)(Math.Abs(Math.Sin(i)) * (1L << 32)))];

    /// <summary>The numbers of bits by which MD5 rotates in its 64 steps.</summary>
    private static readonly int[] mRotations =
    [
        7, 12, 17, 22, 7, 12, 17, 22, 7, 12, 17, 22, 7, 12, 17, 22,
        5, 9, 14, 20, 5, 9, 14, 20, 5, 9, 14, 20, 5, 9, 14, 20,
        4, 11, 16, 23, 4, 11, 16, 23, 4, 11, 16, 23, 4, 11, 16, 23,
        6, 10, 15, 21, 6, 10, 15, 21, 6, 10, 15, 21, 6, 10, 15, 21,
    ];

    /// <summary>Returns a random private key. It is never 0, which the key exchange doesn't allow.</summary>
    public static byte[] randomkey()
    {
        byte[] key = RandomNumberGenerator.GetBytes(VALUE_SIZE);
        int checksum = 0;
        foreach (byte b in key)
            checksum ^= b;
        // A key of 0 isn't allowed, and it has the checksum 0. Some other keys have this checksum, too, and changing
        // them does no harm.
        if (checksum == 0)
            key[0] |= 1;
        return key;
    }

    /// <summary>Returns the public value for a private key.</summary>
    public static byte[] dhexchange(byte[] key) =>
        key.Length == VALUE_SIZE ? ToBytes(PowModP(GENERATOR, ToNumber(key))) : [];

    /// <summary>
    /// Returns the secret that both sides compute. Empty if one of the values is 0, because then anybody could compute
    /// it.
    /// </summary>
    /// <param name="xKey">The public value of the other side.</param>
    /// <param name="yKey">The private key of this side.</param>
    public static byte[] dhsecret(byte[] xKey, byte[] yKey)
    {
        if (xKey.Length != VALUE_SIZE || yKey.Length != VALUE_SIZE)
            return [];
        ulong x = ToNumber(xKey);
        ulong y = ToNumber(yKey);
        return x == 0 || y == 0 ? [] : ToBytes(PowModP(x, y));
    }

    /// <summary>
    /// Returns a proof that the sender knows the secret. It is calculated from both values with the rounds of MD5, but
    /// without the final additions of MD5.
    /// </summary>
    public static byte[] hmac64(byte[] challenge, byte[] secret)
    {
        // This isn't the standard HMAC, but the servers calculate the proof in the same way. The sixteen words of the
        // MD5 block are these four words, repeated.
        ReadOnlySpan<uint> words =
        [
            ReadWord(challenge, 1), ReadWord(challenge, 0), ReadWord(secret, 1), ReadWord(secret, 0),
        ];
        // The initial state of MD5.
        uint a = 0x67452301, b = 0xefcdab89, c = 0x98badcfe, d = 0x10325476;
        for (int i = 0; i < 64; i++)
        {
            (uint mixed, int wordIndex) = i switch
            {
                < 16 => ((b & c) | (~b & d), i),
                < 32 => ((d & b) | (~d & c), 5 * i + 1),
                < 48 => (b ^ c ^ d, 3 * i + 5),
                _ => (c ^ (b | ~d), 7 * i),
            };
            uint sum = a + mixed + mSines[i] + words[wordIndex % 4];
            (a, b, c, d) = (d, b + BitOperations.RotateLeft(sum, mRotations[i]), b, c);
        }

        return ToBytes(((ulong)(a ^ b) << 32) | (c ^ d));
    }

    /// <summary>
    /// Returns a hash of a text. The lower half is the hash function djb2, the upper half the one by Justin Sobel, each
    /// with its usual constants.
    /// </summary>
    public static byte[] hashkey(string text)
    {
        const uint DJB2_START = 5381;
        const uint SOBEL_START = 1315423911;
        uint low = DJB2_START;
        uint high = SOBEL_START;
        foreach (byte c in Encoding.ASCII.GetBytes(text))
        {
            low = low * 33 + c;
            high ^= (high << 5) + c + (high >> 2);
        }

        return ToBytes(((ulong)high << 32) | low);
    }

    /// <summary>
    /// Encrypts the ASCII bytes of a text, each block separately. The padding is a byte 0x80 and zeros, so the result
    /// is never empty.
    /// </summary>
    public static byte[] desencode(byte[] secret, string text)
    {
        if (secret.Length != VALUE_SIZE)
            return [];
        // The padding needs at least one byte, so a text that fills its last block gets another one.
        int blockCount = text.Length / DesCipher.BLOCK_SIZE + 1;
        byte[] data = new byte[blockCount * DesCipher.BLOCK_SIZE];
        int textSize = Encoding.ASCII.GetBytes(text, data);
        data[textSize] = PADDING_START;

        var cipher = new DesCipher(secret);
        for (int i = 0; i < data.Length; i += DesCipher.BLOCK_SIZE)
            cipher.Encrypt(data.AsSpan(i, DesCipher.BLOCK_SIZE));
        return data;
    }

    public static string base64encode(byte[] value) => Convert.ToBase64String(value);
    public static byte[] base64decode(string text) => Convert.FromBase64String(text);
    [Given] public static string hexencode(byte[] value) => Convert.ToHexStringLower(value);

    private static ulong PowModP(ulong a, ulong exponent)
    {
        ulong result = 1;
        UInt128 power = a % P;
        while (exponent != 0)
        {
            if ((exponent & 1) != 0)
                result = (ulong)(result * power % P);
            power = power * power % P;
            exponent >>= 1;
        }

        return result;
    }

    private static uint ReadWord(byte[] value, int index) =>
        BinaryPrimitives.ReadUInt32LittleEndian(value.AsSpan(4 * index));
    private static ulong ToNumber(byte[] value) => BinaryPrimitives.ReadUInt64LittleEndian(value);

    private static byte[] ToBytes(ulong number)
    {
        byte[] value = new byte[VALUE_SIZE];
        BinaryPrimitives.WriteUInt64LittleEndian(value, number);
        return value;
    }
}
