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

    /// <exception cref="InvalidDataException">Something is missing in it.</exception>
    internal static BundleInfo Read(byte[] json)
    {
        BundleInfo? info = JsonConvert.DeserializeObject<BundleInfo>(System.Text.Encoding.UTF8.GetString(json));
        bool isWhole = info is { Name: not null, Assets: not null, Needs: not null, Dependencies: not null } &&
            info.Assets.Values.Concat(info.Needs.Values).Append(info.Dependencies).All(
                names => names is not null && !names.Contains(null));
        return isWhole ? info! : throw new InvalidDataException($"its {FILE_NAME} isn't whole");
    }
}

/// <summary>The archive behind a bundle. Any thread may read from it, also where no game runs.</summary>
public sealed class BundleFile : IDisposable
{
    private readonly ZipArchive mArchive;
    private readonly long mSize;
    private readonly Dictionary<string, ZipArchiveEntry> mEntries = new(StringComparer.OrdinalIgnoreCase);

    private BundleFile(Stream stream)
    {
        mSize = stream.Length;
        mArchive = new(stream, ZipArchiveMode.Read);
        foreach (ZipArchiveEntry entry in mArchive.Entries)
            mEntries.TryAdd(entry.FullName, entry);
        byte[] info = Read(BundleInfo.FILE_NAME)
            ?? throw new InvalidDataException($"there is no {BundleInfo.FILE_NAME} in it");
        Info = BundleInfo.Read(info);
    }

    public BundleInfo Info { get; }

    /// <exception cref="Exception">Says why the file can't be used.</exception>
    public static BundleFile Open(string file) =>
        // Whoever replaces the file while it is open leaves this one the old content.
        Open(new FileStream(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete));

    public static BundleFile Open(byte[] data) => Open(new MemoryStream(data, writable: false));

    /// <summary>The bytes of a file in it, by full name with case ignored; null when there is none.</summary>
    /// <exception cref="InvalidDataException">It is damaged.</exception>
    public byte[]? Read(string name)
    {
        if (!mEntries.TryGetValue(name, out ZipArchiveEntry? entry))
            return null;
        lock (mArchive)
        {
            using Stream stream = entry.Open();
            // The length that it tells may be a damaged one: room is made ahead only for what the archive can hold.
            bool canBe = entry.Length == entry.CompressedLength && entry.Length <= mSize;
            var content = new MemoryStream(canBe ? (int)entry.Length : 0);
            stream.CopyTo(content);
            if (content.Length != entry.Length)
                throw new InvalidDataException($"it has {content.Length} bytes instead of {entry.Length}");
            if (Crc32.Compute(content.GetBuffer().AsSpan(0, (int)content.Length)) != entry.Crc32)
                throw new InvalidDataException("it is damaged");
            return content.Length == content.Capacity ? content.GetBuffer() : content.ToArray();
        }
    }

    public void Dispose()
    {
        lock (mArchive)
            mArchive.Dispose();
    }

    private static BundleFile Open(Stream stream)
    {
        try
        {
            return new(stream);
        }
        catch
        {
            stream.Dispose();
            throw;
        }
    }
}
