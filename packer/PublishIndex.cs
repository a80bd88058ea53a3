using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>A bundle in the form in which players receive it.</summary>
/// <param name="Size">The size in bytes. Encryption doesn't change it.</param>
/// <param name="Time">The time at which the bundle was packed.</param>
/// <param name="Cipher">A hash of the encryption key; empty if the bundle isn't encrypted.</param>
/// <param name="Md5">The checksum of the published file.</param>
public sealed record PublishedFile(long Size, long Time, string Cipher, string Md5);

/// <summary>Stores what was last published, so that only changed files are written again.</summary>
public sealed class PublishIndex
{
    private const string FILE_NAME = ".published";

    public Dictionary<string, PublishedFile> Bundles { get; init; } = [];
    /// <summary>The checksum of each written file, by its path below the output folder.</summary>
    public Dictionary<string, string> Written { get; init; } = [];
    /// <summary>
    /// The checksum of the file list of each version that was published as an update, by the version's number. The
    /// version's folder can't tell this, because a new package with the same number changes the folder.
    /// </summary>
    public Dictionary<ulong, string> Updates { get; init; } = [];

    public static PublishIndex Load(string output)
    {
        string file = Path.Combine(output, FILE_NAME);
        return File.Exists(file) ? JsonConvert.DeserializeObject<PublishIndex>(File.ReadAllText(file)) ?? new() : new();
    }

    public void Save(string output) => Publisher.WriteIfChanged(Path.Combine(output, FILE_NAME), JsonConvert.SerializeObject(this));
}
