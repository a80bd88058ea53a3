using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>The cipher of confidential bundles. It enciphers data in place, without changing its length.</summary>
/// <remarks>
/// The data consists of a head of 32 bytes and the rest. The rest is XORed with a key stream that depends on the head,
/// then the head with a hash of the rest, and then the rest with a second stream. So a change of any byte changes the
/// whole result. Deciphering does the same steps with the first and the last key swapped.
/// </remarks>
/// <param name="key">Any text.</param>
public sealed class SimpleCipher(string key)
{
    private const int HEAD_LENGTH = 32;
    /// <summary>The number of bytes of the key stream that are created at a time.</summary>
    private const int CHUNK_LENGTH = 64 * 1024;
    private const int AES_BLOCK_LENGTH = 16;

    private readonly byte[] mFirstKey = SHA256.HashData(Encoding.UTF8.GetBytes("first " + key));
    private readonly byte[] mMiddleKey = SHA256.HashData(Encoding.UTF8.GetBytes("middle " + key));
    private readonly byte[] mLastKey = SHA256.HashData(Encoding.UTF8.GetBytes("last " + key));

    public void Encrypt(Span<byte> data) => Transform(data, mFirstKey, mLastKey);
    public void Decrypt(Span<byte> data) => Transform(data, mLastKey, mFirstKey);

    private void Transform(Span<byte> data, byte[] keyBefore, byte[] keyAfter)
    {
        if (data.Length <= HEAD_LENGTH)
        {
            // The data has no rest after its head. Here, the same call enciphers and deciphers.
            XorWithKeyStream(data, mMiddleKey);
            return;
        }
        Span<byte> head = data[..HEAD_LENGTH];
        Span<byte> rest = data[HEAD_LENGTH..];
        // Each step changes one part with a key that depends on the other part.
        XorWithKeyStream(rest, HMACSHA256.HashData(keyBefore, head));
        Xor(head, HMACSHA256.HashData(mMiddleKey, rest));
        XorWithKeyStream(rest, HMACSHA256.HashData(keyAfter, head));
    }

    /// <summary>
    /// XORs data with a stream of bytes that follows from a key. A second call with the same key restores the data.
    /// </summary>
    private static void XorWithKeyStream(Span<byte> data, byte[] streamKey)
    {
        // The stream is AES in counter mode: the enciphered numbers 0, 1, 2 and so on, one in each block.
        using var cipher = Aes.Create();
        cipher.Key = streamKey;
        byte[] counters = new byte[CHUNK_LENGTH];
        byte[] stream = new byte[CHUNK_LENGTH];
        long counter = 0;
        for (int start = 0; start < data.Length; start += CHUNK_LENGTH)
        {
            for (int i = 0; i < CHUNK_LENGTH; i += AES_BLOCK_LENGTH)
            {
                BinaryPrimitives.WriteInt64LittleEndian(counters.AsSpan(i), counter);
                counter++;
            }
            cipher.EncryptEcb(counters, stream, PaddingMode.None);
            int end = Math.Min(start + CHUNK_LENGTH, data.Length);
            Xor(data[start..end], stream);
        }
    }

    /// <summary>XORs data with the first bytes of another span, which is at least as long.</summary>
    private static void Xor(Span<byte> data, ReadOnlySpan<byte> other)
    {
        // Combine eight bytes at a time, and then the remaining ones.
        Span<ulong> words = MemoryMarshal.Cast<byte, ulong>(data);
        ReadOnlySpan<ulong> otherWords = MemoryMarshal.Cast<byte, ulong>(other);
        for (int i = 0; i < words.Length; i++)
            words[i] ^= otherWords[i];
        for (int i = words.Length * sizeof(ulong); i < data.Length; i++)
            data[i] ^= other[i];
    }
}
