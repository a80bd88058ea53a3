using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;

namespace Kestrun;

/// <summary>
/// Enciphers files in place, without changing their length: the package build enciphers confidential bundles with it.
/// All but the first block is covered by a stream that the first block starts, and the first block by a digest of the
/// rest, so that no two files share a stream.
/// </summary>
/// <param name="key">Any text.</param>
public sealed class SimpleCipher(string key)
{
    private const int HEAD = 32;
    private const int CHUNK = 64 * 1024;

    private readonly byte[] mFirst = SHA256.HashData(Encoding.UTF8.GetBytes("first " + key));
    private readonly byte[] mMiddle = SHA256.HashData(Encoding.UTF8.GetBytes("middle " + key));
    private readonly byte[] mLast = SHA256.HashData(Encoding.UTF8.GetBytes("last " + key));

    public void Encrypt(Span<byte> data) => Run(data, mFirst, mLast);
    public void Decrypt(Span<byte> data) => Run(data, mLast, mFirst);

    private void Run(Span<byte> data, byte[] before, byte[] after)
    {
        if (data.Length <= HEAD)
        {
            Cover(data, mMiddle);
            return;
        }
        Span<byte> head = data[..HEAD];
        Span<byte> rest = data[HEAD..];
        Cover(rest, HMACSHA256.HashData(before, head));
        Mix(head, HMACSHA256.HashData(mMiddle, rest));
        Cover(rest, HMACSHA256.HashData(after, head));
    }

    /// <summary>Adds the stream that belongs to a seed. Doing it again takes it away.</summary>
    private static void Cover(Span<byte> data, byte[] seed)
    {
        using var cipher = Aes.Create();
        cipher.Key = seed;
        byte[] counters = new byte[CHUNK];
        byte[] stream = new byte[CHUNK];
        long counter = 0;
        for (int start = 0; start < data.Length; start += CHUNK)
        {
            for (int i = 0; i < CHUNK; i += 16)
                BinaryPrimitives.WriteInt64LittleEndian(counters.AsSpan(i), counter++);
            cipher.EncryptEcb(counters, stream, PaddingMode.None);
            Span<byte> part = data[start..Math.Min(start + CHUNK, data.Length)];
            Mix(part, stream);
        }
    }

    private static void Mix(Span<byte> data, ReadOnlySpan<byte> other)
    {
        Span<ulong> words = MemoryMarshal.Cast<byte, ulong>(data);
        ReadOnlySpan<ulong> others = MemoryMarshal.Cast<byte, ulong>(other);
        for (int i = 0; i < words.Length; i++)
            words[i] ^= others[i];
        for (int i = words.Length * sizeof(ulong); i < data.Length; i++)
            data[i] ^= other[i];
    }
}
