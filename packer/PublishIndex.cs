using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>A bundle as players get it.</summary>
/// <param name="Size">The same as packed.</param>
/// <param name="Time">When it was packed.</param>
/// <param name="Cipher">Stands for the key that it is enciphered with; empty for none.</param>
/// <param name="Md5">Of the published content.</param>
public sealed record PublishedFile(long Size, long Time, string Cipher, string Md5);

/// <summary>What was published last, so that only what changed is written again.</summary>
public sealed class PublishIndex
{
    private const string FILE_NAME = ".published";

    public Dictionary<string, PublishedFile> Bundles { get; init; } = [];
    /// <summary>The checksum of each file that was written, by its path below the output.</summary>
    public Dictionary<string, string> Written { get; init; } = [];

    public static PublishIndex Load(string output)
    {
        string file = Path.Combine(output, FILE_NAME);
        return File.Exists(file) ? JsonConvert.DeserializeObject<PublishIndex>(File.ReadAllText(file)) ?? new() : new();
    }

    public void Save(string output) => Publisher.WriteText(Path.Combine(output, FILE_NAME), JsonConvert.SerializeObject(this));
}
