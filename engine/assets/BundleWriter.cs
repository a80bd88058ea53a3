using System.IO.Compression;
using System.Text;
using Newtonsoft.Json;

namespace Engine;

/// <summary>Writes bundles. The same content gives the same bytes, whenever and wherever it is written.</summary>
public static class BundleWriter
{
    private static readonly DateTimeOffset mNoTime = new(1980, 1, 1, 0, 0, 0, TimeSpan.Zero);

    /// <param name="file">Appears, or changes, only when it is whole.</param>
    /// <param name="contents">By full name; files beside assets, which aren't assets themselves, included.</param>
    public static void Write(string file, BundleInfo info, IEnumerable<(string Name, byte[] Bytes)> contents) =>
        Files.Replace(file, stream => Write(stream, info, contents));

    public static void Write(Stream stream, BundleInfo info, IEnumerable<(string Name, byte[] Bytes)> contents)
    {
        using var archive = new ZipArchive(stream, ZipArchiveMode.Create, leaveOpen: true);
        string json = JsonConvert.SerializeObject(info, Formatting.Indented).ReplaceLineEndings("\n");
        Add(archive, BundleInfo.FILE_NAME, Encoding.UTF8.GetBytes(json));
        foreach ((string name, byte[] bytes) in contents)
            Add(archive, name, bytes);
    }

    private static void Add(ZipArchive archive, string name, byte[] bytes)
    {
        // Unpacking costs more time than reading does.
        ZipArchiveEntry entry = archive.CreateEntry(name, CompressionLevel.NoCompression);
        entry.LastWriteTime = mNoTime;
        using Stream stream = entry.Open();
        stream.Write(bytes);
    }
}
