using System.Reflection;
using System.Security.Cryptography;
using Engine;
using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>The data that the packer stores about each file when it packs the file.</summary>
public sealed record PackedFile
{
    public long Size { get; init; }
    public long Time { get; init; }
    public string Hash { get; init; } = "";
    /// <summary>The classes of the assets that the file contains.</summary>
    public string[] Types { get; init; } = [];
    /// <summary>The full names of the assets that the file refers to.</summary>
    public string[] Needs { get; init; } = [];
    /// <summary>The full names of other files on which the check of this one depends.</summary>
    public string[] WatchedFiles { get; init; } = [];
    /// <summary>Files that are part of this one, including optional files that don't exist yet.</summary>
    public string[] Parts { get; init; } = [];
    /// <summary>The warnings about the file. They are repeated each time until the file is corrected.</summary>
    public PackProblem[] Warnings { get; init; } = [];
}

/// <summary>
/// The index file beside the bundles. It stores from which files the bundles were made, so that the packer reads only
/// changed files and writes only changed bundles.
/// </summary>
public sealed class PackIndex
{
    private const string FILE_NAME = ".packed";

    /// <summary>
    /// The version of the code that has packed the bundles. Another version may produce different bundles.
    /// </summary>
    public string CodeVersion { get; init; } = "";
    public Dictionary<string, PackedFile> Files { get; init; } = [];
    /// <summary>A hash of each bundle's content.</summary>
    public Dictionary<string, string> Bundles { get; init; } = [];

    public static string CurrentCodeVersion { get; } =
        string.Join(' ', new[] { typeof(Bundle), typeof(ResourceHelper), typeof(PackIndex) }
            .Select(type => type.Module.ModuleVersionId));

    /// <summary>
    /// Reads the index. Returns an empty one if there is none, or if another version of the code has written it.
    /// </summary>
    public static PackIndex Load(string output)
    {
        string file = Path.Combine(output, FILE_NAME);
        try
        {
            if (!File.Exists(file))
                return new();
            var index = JsonConvert.DeserializeObject<PackIndex>(File.ReadAllText(file));
            if (index?.CodeVersion == CurrentCodeVersion)
                return index;
        }
        catch (JsonException)
        {
            // Return an empty index, so that everything is packed again.
        }
        return new();
    }

    public void Save(string output) =>
        Engine.Files.Replace(Path.Combine(output, FILE_NAME), JsonConvert.SerializeObject(this));

    /// <summary>
    /// Returns whether a file is the same as when it was last packed. The content is only compared if the file's size
    /// or time has changed.
    /// </summary>
    /// <param name="packedFile">
    /// The data for the new index. If the file has changed, the results of its check are still missing there.
    /// </param>
    public bool IsUnchanged(PackFile file, out PackedFile packedFile)
    {
        var info = new FileInfo(file.Path);
        PackedFile? previous = Files.GetValueOrDefault(file.Name);
        packedFile = new() { Size = info.Length, Time = info.LastWriteTimeUtc.Ticks };
        if (previous is not null && previous.Size == packedFile.Size && previous.Time == packedFile.Time)
        {
            packedFile = previous;
            return true;
        }
        string hash = Convert.ToHexString(SHA256.HashData(File.ReadAllBytes(file.Path)));
        if (previous is not null && previous.Hash == hash)
        {
            packedFile = previous with { Size = packedFile.Size, Time = packedFile.Time };
            return true;
        }
        packedFile = packedFile with { Hash = hash };
        return false;
    }
}
