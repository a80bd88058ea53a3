using System.Buffers.Binary;
using Engine;
using SharpCompress.Archives;
using SharpCompress.Archives.SevenZip;
using SharpCompress.Compressors.LZMA;
using SharpCompress.Readers;

namespace Kestrun;

/// <content>Unpacks archives, compresses files and enciphers data.</content>
public static partial class CommonHelper
{
    private const int SUCCEEDED = 0;
    private const int FAILED = 1;
    /// <summary>
    /// The highest number of bytes in an unpacked archive. A larger archive is refused. The archives of updates only
    /// contain small lists.
    /// </summary>
    private const long MAX_UNPACKED_SIZE = 1 << 30;
    private const int LZMA_PROPERTIES_LENGTH = 5;
    private const int LZMA_HEADER_LENGTH = LZMA_PROPERTIES_LENGTH + sizeof(long);

    /// <summary>Unpacks a whole 7z archive into an existing folder.</summary>
    /// <returns>0 if it was successful, otherwise 1. The log has the error.</returns>
    public static int KxExtract7z(string inPath, string outDir) => RunAndLogErrors(inPath, () =>
    {
        using IArchive archive = SevenZipArchive.OpenArchive(inPath, new ReaderOptions());
        if (archive.TotalUncompressedSize > MAX_UNPACKED_SIZE)
            throw new InvalidDataException($"the archive would unpack to {archive.TotalUncompressedSize} bytes");
        using IReader reader = archive.ExtractAllEntries();
        while (reader.MoveToNextEntry())
        {
            string path = GetPathBelow(outDir, reader.Entry.Key ?? "");
            if (reader.Entry.IsDirectory)
                Directory.CreateDirectory(path);
            else
                Files.Replace(path, reader.WriteEntryTo);
        }
    });

    /// <summary>
    /// Compresses a file into the ".lzma" format, which consists of a header with properties and length, and the data.
    /// </summary>
    /// <returns>0 if it was successful, otherwise 1. The log has the error.</returns>
    [Given]
    public static int KxLzmaEncode(string inPath, string outPath) => RunAndLogErrors(inPath, () =>
    {
        using FileStream input = File.OpenRead(inPath);
        Files.Replace(outPath, output =>
        {
            // The properties are only known after the data: leave room for the header, and fill it in at the end.
            Span<byte> header = stackalloc byte[LZMA_HEADER_LENGTH];
            output.Write(header);
            byte[] properties;
            using (LzmaStream packer = LzmaStream.Create(new LzmaEncoderProperties(), isLzma2: false, output))
            {
                properties = packer.Properties;
                input.CopyTo(packer);
            }
            properties.CopyTo(header);
            BinaryPrimitives.WriteInt64LittleEndian(header[LZMA_PROPERTIES_LENGTH..], input.Length);
            output.Position = 0;
            output.Write(header);
        });
    });

    /// <summary>Unpacks a file in the ".lzma" format.</summary>
    /// <param name="progress">1 if it was successful, otherwise 0.</param>
    /// <returns>0 if it was successful, otherwise 1. The log has the error.</returns>
    [Given]
    public static int KxLzmaDecode(string inPath, string outPath, out float progress)
    {
        int result = RunAndLogErrors(inPath, () =>
        {
            using FileStream input = File.OpenRead(inPath);
            byte[] header = new byte[LZMA_HEADER_LENGTH];
            input.ReadExactly(header);
            byte[] properties = header[..LZMA_PROPERTIES_LENGTH];
            long packedLength = input.Length - LZMA_HEADER_LENGTH;
            long unpackedLength = BinaryPrimitives.ReadInt64LittleEndian(header.AsSpan(LZMA_PROPERTIES_LENGTH));
            using LzmaStream unpacker = LzmaStream.Create(properties, input, packedLength, unpackedLength, leaveOpen: true);
            Files.Replace(outPath, unpacker.CopyTo);
        });
        progress = result == SUCCEEDED ? 1 : 0;
        return result;
    }

    /// <summary>Enciphers the first bytes of an array in place, with the key from the settings.</summary>
    public static void KxSimpleEncrypt(byte[] data, int len) =>
        new SimpleCipher(CipherKeys.Get(CipherKeys.SIMPLE)).Encrypt(data.AsSpan(0, len));

    public static void KxSimpleDecrypt(byte[] data, int len) =>
        new SimpleCipher(CipherKeys.Get(CipherKeys.SIMPLE)).Decrypt(data.AsSpan(0, len));

    public static byte[] KxGetXXTeaKey() => CipherKeys.Get(CipherKeys.XXTEA, CryptHelper.XXTEA_KEY_LENGTH);

    /// <summary>Runs an operation on a file, and logs any exception.</summary>
    private static int RunAndLogErrors(string file, Action operation)
    {
        try
        {
            operation();
            return SUCCEEDED;
        }
        catch (Exception e)
        {
            // Catch all exceptions, because the archive library throws many different ones for damaged files.
            LogHelper.Error($"{file}: {e.Message}");
            return FAILED;
        }
    }
}
