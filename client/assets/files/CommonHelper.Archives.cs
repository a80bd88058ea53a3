using System.Buffers.Binary;
using Engine;
using SharpCompress.Archives;
using SharpCompress.Archives.SevenZip;
using SharpCompress.Compressors.LZMA;
using SharpCompress.Readers;

namespace Kestrun;

/// <content>
/// Archives, compression and the simple cipher, under the names by which the client has always called them.
/// </content>
public static partial class CommonHelper
{
    private const int SUCCEEDED = 0;
    private const int FAILED = 1;
    /// <summary>Bytes that an archive may unpack to. Those of updates hold lists of files, a small part of this.</summary>
    private const long MOST_UNPACKED = 1 << 30;
    private const int LZMA_PROPERTIES = 5;
    private const int LZMA_HEADER = LZMA_PROPERTIES + sizeof(long);

    /// <summary>Unpacks a whole 7z archive into a folder that exists.</summary>
    /// <returns>0, or an error code. What went wrong is in the log.</returns>
    public static int KxExtract7z(string inPath, string outDir) => Try(inPath, () =>
    {
        using IArchive archive = SevenZipArchive.OpenArchive(inPath, new ReaderOptions());
        if (archive.TotalUncompressedSize > MOST_UNPACKED)
            throw new InvalidDataException($"the archive would unpack to {archive.TotalUncompressedSize} bytes");
        using IReader reader = archive.ExtractAllEntries();
        while (reader.MoveToNextEntry())
        {
            string path = GetPathBelow(outDir, reader.Entry.Key ?? "");
            if (reader.Entry.IsDirectory)
            {
                Directory.CreateDirectory(path);
                continue;
            }
            Files.Replace(path, reader.WriteEntryTo);
        }
    });

    /// <summary>Packs a file into the ".lzma" format: properties, length, data.</summary>
    [Given]
    public static int KxLzmaEncode(string inPath, string outPath) => Try(inPath, () =>
    {
        using FileStream from = File.OpenRead(inPath);
        Files.Replace(outPath, to =>
        {
            Span<byte> header = stackalloc byte[LZMA_HEADER];
            to.Write(header);
            byte[] properties;
            using (LzmaStream packer = LzmaStream.Create(new LzmaEncoderProperties(), false, to))
            {
                properties = packer.Properties;
                from.CopyTo(packer);
            }
            properties.CopyTo(header);
            BinaryPrimitives.WriteInt64LittleEndian(header[LZMA_PROPERTIES..], from.Length);
            to.Position = 0;
            to.Write(header);
        });
    });

    /// <param name="progress">1 when the file is whole.</param>
    [Given]
    public static int KxLzmaDecode(string inPath, string outPath, out float progress)
    {
        int result = Try(inPath, () =>
        {
            using FileStream from = File.OpenRead(inPath);
            byte[] header = new byte[LZMA_HEADER];
            from.ReadExactly(header);
            long length = BinaryPrimitives.ReadInt64LittleEndian(header.AsSpan(LZMA_PROPERTIES));
            using LzmaStream unpacker = LzmaStream.Create(
                header[..LZMA_PROPERTIES], from, from.Length - LZMA_HEADER, length, leaveOpen: true);
            Files.Replace(outPath, unpacker.CopyTo);
        });
        progress = result == SUCCEEDED ? 1 : 0;
        return result;
    }

    /// <summary>Enciphers the first bytes of the array in place, with the key of the settings.</summary>
    public static void KxSimpleEncrypt(byte[] data, int len) =>
        new SimpleCipher(CipherKeys.Get(CipherKeys.SIMPLE)).Encrypt(data.AsSpan(0, len));

    public static void KxSimpleDecrypt(byte[] data, int len) =>
        new SimpleCipher(CipherKeys.Get(CipherKeys.SIMPLE)).Decrypt(data.AsSpan(0, len));

    public static byte[] KxGetXXTeaKey() => CipherKeys.Get(CipherKeys.XXTEA, CryptHelper.XXTEA_KEY_LENGTH);

    private static int Try(string file, Action work)
    {
        try
        {
            work();
            return SUCCEEDED;
        }
        catch (Exception e)
        {
            // The archive came from outside, and its readers have many ways to say that it is damaged.
            LogHelper.Error($"{file}: {e.Message}");
            return FAILED;
        }
    }
}
