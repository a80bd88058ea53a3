using System.Reflection;
using System.Security.Cryptography;
using Engine;
using Newtonsoft.Json;

namespace Kestrun.Packer;

/// <summary>What is known of a file since it was packed last.</summary>
public sealed record PackedFile
{
    public long Size { get; init; }
    public long Time { get; init; }
    public string Hash { get; init; } = "";
    /// <summary>The classes of what it becomes.</summary>
    public string[] Types { get; init; } = [];
    /// <summary>The assets that it names.</summary>
    public string[] Needs { get; init; } = [];
    /// <summary>Assets that must be there for it, but come into the game by themselves.</summary>
    public string[] Mentions { get; init; } = [];
    /// <summary>The files beside it that belong to it, or would if they were there.</summary>
    public string[] Parts { get; init; } = [];
    /// <summary>They are said again until somebody mends them.</summary>
    public PackProblem[] Warnings { get; init; } = [];
}

/// <summary>
/// Lies beside the bundles and remembers what they were made of, so that only what changed is read and written again.
/// </summary>
public sealed class PackIndex
{
    private const string FILE_NAME = ".packed";

    /// <summary>The builds of the code that reads and writes assets: another one may do it differently.</summary>
    public string Code { get; init; } = "";
    public Dictionary<string, PackedFile> Files { get; init; } = [];
    /// <summary>A fingerprint of each bundle's contents.</summary>
    public Dictionary<string, string> Bundles { get; init; } = [];

    public static string CurrentCode { get; } =
        string.Join(' ', new[] { typeof(Bundle), typeof(ResourceHelper), typeof(PackIndex) }
            .Select(type => type.Module.ModuleVersionId));

    /// <summary>An empty one where there is none that fits the code of today.</summary>
    public static PackIndex Load(string output)
    {
        string file = Path.Combine(output, FILE_NAME);
        try
        {
            if (!File.Exists(file))
                return new();
            var index = JsonConvert.DeserializeObject<PackIndex>(File.ReadAllText(file));
            if (index?.Code == CurrentCode)
                return index;
        }
        catch (JsonException)
        {
            // A damaged index costs no more than packing everything.
        }
        return new();
    }

    public void Save(string output) =>
        Engine.Files.Replace(Path.Combine(output, FILE_NAME), JsonConvert.SerializeObject(this));

    /// <summary>Whether a file is the one that was packed; where only its time differs, its content decides.</summary>
    public bool IsUnchanged(PackFile file, out PackedFile stamp)
    {
        var info = new FileInfo(file.Path);
        PackedFile? known = Files.GetValueOrDefault(file.Name);
        stamp = new() { Size = info.Length, Time = info.LastWriteTimeUtc.Ticks };
        if (known is not null && known.Size == stamp.Size && known.Time == stamp.Time)
        {
            stamp = known;
            return true;
        }
        string hash = Convert.ToHexString(SHA256.HashData(File.ReadAllBytes(file.Path)));
        bool isSame = known is not null && known.Hash == hash;
        stamp = (isSame ? known! : stamp) with { Size = stamp.Size, Time = stamp.Time, Hash = hash };
        return isSame;
    }
}
