using System.IO.Compression;
using Newtonsoft.Json;

namespace Engine;

/// <summary>The table of contents that lies in every bundle as "bundle.json".</summary>
public sealed record BundleInfo
{
    public const string FILE_NAME = "bundle.json";

    public string Name { get; init; } = "";
    /// <summary>By full name, with the classes of what the file becomes, the main one first.</summary>
    public Dictionary<string, string[]> Assets { get; init; } = [];
    /// <summary>Which assets name which others, so that these can be fetched ahead.</summary>
    public Dictionary<string, string[]> Needs { get; init; } = [];
    /// <summary>The bundles that this one's assets name directly.</summary>
    public string[] Dependencies { get; init; } = [];
}

/// <summary>The archive behind a bundle. Any thread may read from it.</summary>
internal sealed class BundleFile : IDisposable
{
    private readonly ZipArchive mArchive;
    private readonly Dictionary<string, ZipArchiveEntry> mEntries = new(StringComparer.OrdinalIgnoreCase);

    private BundleFile(Stream stream)
    {
        mArchive = new(stream, ZipArchiveMode.Read);
        foreach (ZipArchiveEntry entry in mArchive.Entries) mEntries.TryAdd(entry.FullName, entry);
        byte[] info = Read(BundleInfo.FILE_NAME)
            ?? throw new InvalidDataException($"there is no {BundleInfo.FILE_NAME} in it");
        Info = JsonConvert.DeserializeObject<BundleInfo>(System.Text.Encoding.UTF8.GetString(info))
            ?? throw new InvalidDataException($"its {BundleInfo.FILE_NAME} is empty");
    }

    public BundleInfo Info { get; }

    /// <exception cref="Exception">Says why the file can't be used.</exception>
    public static BundleFile Open(string file) =>
        // Whoever replaces the file while it is open leaves this one the old content.
        Open(new FileStream(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete));

    public static BundleFile Open(byte[] data) => Open(new MemoryStream(data, writable: false));

    /// <summary>The bytes of a file in it, by full name with case ignored; null when there is none.</summary>
    public byte[]? Read(string name)
    {
        if (!mEntries.TryGetValue(name, out ZipArchiveEntry? entry)) return null;
        lock (mArchive)
        {
            using Stream stream = entry.Open();
            var bytes = new byte[entry.Length];
            stream.ReadExactly(bytes);
            return bytes;
        }
    }

    public void Dispose()
    {
        lock (mArchive) mArchive.Dispose();
    }

    private static BundleFile Open(Stream stream)
    {
        try { return new(stream); }
        catch
        {
            stream.Dispose();
            throw;
        }
    }
}
