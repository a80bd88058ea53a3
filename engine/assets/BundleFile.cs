using System.IO.Compression;
using Newtonsoft.Json;

namespace Engine;

/// <summary>The table of contents of a bundle. It is stored in the bundle as "bundle.json".</summary>
public sealed record BundleInfo
{
    public const string FILE_NAME = "bundle.json";

    public string Name { get; init; } = "";
    /// <summary>
    /// For each file, by its full name: the class names of the assets that the file contains, the main asset first.
    /// </summary>
    public Dictionary<string, string[]> Assets { get; init; } = [];
    /// <summary>
    /// For each asset, by its full name: the names of the assets that it refers to. They can be loaded before they are
    /// needed.
    /// </summary>
    public Dictionary<string, string[]> Needs { get; init; } = [];
    /// <summary>The names of the bundles that contain assets to which this bundle's assets refer directly.</summary>
    public string[] Dependencies { get; init; } = [];

    /// <exception cref="InvalidDataException">The table is incomplete.</exception>
    internal static BundleInfo Read(byte[] json)
    {
        BundleInfo? info = JsonConvert.DeserializeObject<BundleInfo>(System.Text.Encoding.UTF8.GetString(json));
        if (info is null || !info.IsComplete())
            throw new InvalidDataException($"its {FILE_NAME} is incomplete");
        return info;
    }

    /// <summary>Returns false if the JSON contained null instead of a name or a list.</summary>
    private bool IsComplete()
    {
        if (Name is null || Assets is null || Needs is null || Dependencies is null)
            return false;
        IEnumerable<string[]> lists = Assets.Values.Concat(Needs.Values).Append(Dependencies);
        return lists.All(names => names is not null && !names.Contains(null));
    }
}

/// <summary>
/// The archive of a bundle. Any thread may read from it, also in programs without a <see cref="Host"/>.
/// </summary>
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
            ?? throw new InvalidDataException($"it contains no {BundleInfo.FILE_NAME}");
        Info = BundleInfo.Read(info);
    }

    public BundleInfo Info { get; }

    /// <exception cref="Exception">The file can't be used. The message says why.</exception>
    public static BundleFile Open(string file) =>
        // Other programs may replace the file while it is open. This archive then still reads the old content.
        Open(new FileStream(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete));

    public static BundleFile Open(byte[] data) => Open(new MemoryStream(data, writable: false));

    /// <summary>
    /// Returns the bytes of a file in the archive by its full name, ignoring case. Returns null if there is none.
    /// </summary>
    /// <exception cref="InvalidDataException">The file is damaged.</exception>
    public byte[]? Read(string name)
    {
        if (!mEntries.TryGetValue(name, out ZipArchiveEntry? entry))
            return null;
        lock (mArchive)
        {
            using Stream stream = entry.Open();
            // The length may be wrong if the file is damaged. So memory is reserved only if the archive is large enough
            // for it. The files in bundles aren't compressed, so both lengths are normally equal.
            bool isPlausible = entry.Length == entry.CompressedLength && entry.Length <= mSize;
            int capacity = isPlausible ? (int)entry.Length : 0;
            var content = new MemoryStream(capacity);
            stream.CopyTo(content);
            if (content.Length != entry.Length)
                throw new InvalidDataException($"it has {content.Length} bytes instead of {entry.Length}");
            if (Crc32.Compute(content.GetBuffer().AsSpan(0, (int)content.Length)) != entry.Crc32)
                throw new InvalidDataException("it is damaged");
            // Return the stream's own buffer if it has exactly the right size. That saves a copy.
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
