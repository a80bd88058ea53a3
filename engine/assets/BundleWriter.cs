using System.IO.Compression;
using System.Text;
using Newtonsoft.Json;

namespace Engine;

/// <summary>Writes bundles. The same content always results in exactly the same bytes.</summary>
public static class BundleWriter
{
    private static readonly DateTimeOffset mFixedTime = new(1980, 1, 1, 0, 0, 0, TimeSpan.Zero);

    /// <param name="file">The path of the bundle. An existing file is replaced only when the new one is
    /// complete.</param>
    /// <param name="contents">All files by their full names, including those that aren't assets themselves but are read
    /// together with one.</param>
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
        // Files aren't compressed, because decompressing them would take longer than reading them.
        ZipArchiveEntry entry = archive.CreateEntry(name, CompressionLevel.NoCompression);
        entry.LastWriteTime = mFixedTime;
        using Stream stream = entry.Open();
        stream.Write(bytes);
    }
}
