using System.IO.Enumeration;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// "publish.json" of the content: the versions, and which bundles load when. Bundles are named by patterns with '*' and
/// '?'.
/// </summary>
public sealed record PublishSettings
{
    public const string FILE_NAME = "publish.json";
    private const string EARLINESS = $"tables/{ResourceDefine.ResourceCfg}.json";

    public ulong AppVersion { get; init; } = 1;
    public ulong ResVersion { get; init; } = 1;
    /// <summary>Where players reach the web folder: "https://game.example.org/". Empty while only this machine plays.</summary>
    public string Address { get; init; } = "";
    /// <summary>Before the configuration.</summary>
    public string[] Init { get; init; } = [];
    public string[] Login { get; init; } = [];
    public string[] Game { get; init; } = [];
    /// <summary>Never closed between two levels.</summary>
    public string[] KeepGame { get; init; } = [];
    /// <summary>Enciphered.</summary>
    public string[] Confidential { get; init; } = [];
    /// <summary>Only on the server, to keep the package small.</summary>
    public string[] NotInPackage { get; init; } = [];

    /// <summary>Nobody but this machine has games that ask there.</summary>
    [JsonIgnore]
    public bool IsForThisMachine => Uri.TryCreate(Address, UriKind.Absolute, out Uri? uri) && uri.IsLoopback;

    /// <summary>How early each bundle is needed, by its name; those that aren't listed are needed to play.</summary>
    [JsonIgnore]
    public Dictionary<string, ResourceConfig> Needed { get; init; } = [];

    /// <exception cref="AssetException">One of the files is malformed; says what and where.</exception>
    public static PublishSettings Load(string content)
    {
        var settings = Read<PublishSettings>(Path.Combine(content, FILE_NAME)) ?? new();
        if (settings.Address != "")
            settings = settings with { Address = CheckAddress(content, settings.Address) };
        return settings with { Needed = Read<Dictionary<string, ResourceConfig>>(Path.Combine(content, EARLINESS)) ?? [] };
    }

    /// <summary>What is meant for no bundle is a slip of the pen, and costs dearly where scripts were to be enciphered.</summary>
    public IEnumerable<PackProblem> FindStrangers(string content, IReadOnlyList<string> bundles)
    {
        string[] patterns = [.. Init, .. Login, .. Game, .. KeepGame, .. Confidential, .. NotInPackage];
        return patterns.Distinct().Where(pattern => !bundles.Any(bundle => IsOneOf(bundle, [pattern])))
            .Select(pattern => Describe(FILE_NAME, pattern))
            .Concat(Needed.Keys.Except(bundles).Select(name => Describe(EARLINESS, name)));

        PackProblem Describe(string file, string name) =>
            new(Path.Combine(content, file), "", $"no bundle is called \"{name}\"{Advice.Meant(name, bundles)}");
    }

    public static string[] Choose(IEnumerable<string> bundles, string[] patterns) =>
        [.. patterns.SelectMany(pattern => bundles.Where(bundle => IsOneOf(bundle, [pattern]))).Distinct()];

    public static bool IsOneOf(string bundle, string[] patterns) =>
        Array.Exists(patterns, pattern => FileSystemName.MatchesSimpleExpression(pattern, bundle));

    private static string CheckAddress(string content, string address) =>
        App.IsWebAddress(address) && !address.Contains('?')
            ? address.TrimEnd('/') + "/"
            : throw new AssetException(Path.Combine(content, FILE_NAME), "",
                $"\"address\" wants something like https://game.example.org/, not {address}");

    private static T? Read<T>(string file) where T : class
    {
        if (Publisher.ReadIfThere(file) is not { } json)
            return null;
        return json.Descendants().FirstOrDefault(value => value.Type == JTokenType.Null) is { } nothing
            ? throw new AssetException(file, JsonAsset.PlaceOf(nothing), $"{nothing.Path}: null stands for nothing here; leave it out")
            : JsonAsset.Convert<T>(file, json, JsonAsset.PlainMapper);
    }
}
