using System.IO.Enumeration;
using Engine;
using Kestrun.Config;
using Kestrun.Game;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// The file "publish.json" of the content: the versions, and at which time each bundle is loaded. Bundles are named by
/// patterns with '*' and '?'.
/// </summary>
public sealed record PublishSettings
{
    public const string FILE_NAME = "publish.json";
    private const string BUNDLE_TABLE = $"tables/{ResourceDefine.ResourceCfg}.json";

    public ulong AppVersion { get; init; } = 1;
    public ulong ResVersion { get; init; } = 1;
    /// <summary>
    /// The address of the published web folder, such as "https://game.example.org/". Empty if the game is only played
    /// on this machine.
    /// </summary>
    public string Address { get; init; } = "";
    /// <summary>The bundles that are loaded before the configuration.</summary>
    public string[] Init { get; init; } = [];
    /// <summary>The bundles that are loaded before the login.</summary>
    public string[] Login { get; init; } = [];
    /// <summary>The bundles that are loaded before each scene of the game.</summary>
    public string[] Game { get; init; } = [];
    /// <summary>The bundles that stay open between two scenes of the game.</summary>
    public string[] KeepGame { get; init; } = [];
    /// <summary>The bundles that are encrypted.</summary>
    public string[] Confidential { get; init; } = [];
    /// <summary>The bundles that are only on the server, to keep the package small.</summary>
    public string[] NotInPackage { get; init; } = [];

    /// <summary>True if the address belongs to this machine, so that no games on other machines use it.</summary>
    [JsonIgnore]
    public bool IsLocalOnly => Uri.TryCreate(Address, UriKind.Absolute, out Uri? uri) && uri.IsLoopback;

    /// <summary>
    /// The rows of the table that tells how early each bundle is needed, by the bundles' names. Bundles without a row
    /// are needed before the game can be played.
    /// </summary>
    [JsonIgnore]
    public Dictionary<string, ResourceConfig> BundleRows { get; init; } = [];

    /// <exception cref="AssetException">
    /// One of the files is malformed. The exception says what is wrong and where.
    /// </exception>
    public static PublishSettings Load(string content)
    {
        var settings = Read<PublishSettings>(Path.Combine(content, FILE_NAME)) ?? new();
        if (settings.Address != "")
            settings = settings with { Address = NormalizeAddress(content, settings.Address) };
        return settings with { BundleRows = Read<Dictionary<string, ResourceConfig>>(Path.Combine(content, BUNDLE_TABLE)) ?? [] };
    }

    /// <summary>
    /// Returns a problem for each pattern or name that matches no bundle, because it is probably misspelt. For example,
    /// a misspelt pattern could leave confidential scripts without encryption.
    /// </summary>
    public IEnumerable<PackProblem> FindUnknownBundles(string content, IReadOnlyList<string> bundles)
    {
        string[] patterns = [.. Init, .. Login, .. Game, .. KeepGame, .. Confidential, .. NotInPackage];
        IEnumerable<string> unknownPatterns =
            patterns.Distinct().Where(pattern => !bundles.Any(bundle => MatchesAny(bundle, [pattern])));
        IEnumerable<string> unknownRows = BundleRows.Keys.Except(bundles);
        return
        [
            .. unknownPatterns.Select(pattern => Describe(FILE_NAME, pattern)),
            .. unknownRows.Select(name => Describe(BUNDLE_TABLE, name)),
        ];

        PackProblem Describe(string file, string name) =>
            new(Path.Combine(content, file), "", $"there is no bundle \"{name}\"{Advice.SuggestClosest(name, bundles)}");
    }

    /// <summary>
    /// Checks that the game loads the bundle of the login scene before it opens this scene. Otherwise it could never be
    /// played.
    /// </summary>
    /// <returns>The problem; null if there is none.</returns>
    public PackProblem? CheckLoginBundle(string content, IReadOnlyList<string> bundles)
    {
        const string LOGIN_SCENE = $"scene_{GlobalConstant.SCENE_LOGIN}{ResMgr.ABNAME_SUFFIX}";
        if (!bundles.Contains(LOGIN_SCENE) || MatchesAny(LOGIN_SCENE, [.. Init, .. Login]))
            return null;
        string file = Path.Combine(content, FILE_NAME);
        JProperty? login = Publisher.ReadJsonIfExists(file)?.Property("login", StringComparison.OrdinalIgnoreCase);
        string place = login is null ? "" : JsonAsset.GetPlace(login);
        return new(file, place, $"login: must contain \"{LOGIN_SCENE}\", because the game can't open the login scene without it");
    }

    /// <summary>Returns the bundles that match the patterns, in the order of the patterns.</summary>
    public static string[] SelectBundles(IEnumerable<string> bundles, string[] patterns) =>
        [.. patterns.SelectMany(pattern => bundles.Where(bundle => MatchesAny(bundle, [pattern]))).Distinct()];

    public static bool MatchesAny(string bundle, string[] patterns) =>
        Array.Exists(patterns, pattern => FileSystemName.MatchesSimpleExpression(pattern, bundle));

    /// <summary>Returns the address with a slash at its end.</summary>
    /// <exception cref="AssetException">This isn't the address of a folder on a web server.</exception>
    private static string NormalizeAddress(string content, string address)
    {
        if (!App.IsWebAddress(address) || address.Contains('?'))
            throw new AssetException(Path.Combine(content, FILE_NAME), "",
                $"\"address\" must be a web address such as https://game.example.org/, not {address}");
        return address.TrimEnd('/') + "/";
    }

    private static T? Read<T>(string file) where T : class
    {
        JObject? json = Publisher.ReadJsonIfExists(file);
        if (json is null)
            return null;
        JToken? nullValue = json.Descendants().FirstOrDefault(value => value.Type == JTokenType.Null);
        if (nullValue is not null)
            throw new AssetException(file, JsonAsset.GetPlace(nullValue), $"{nullValue.Path}: can't be null; leave it out");
        return JsonAsset.Convert<T>(file, json, JsonAsset.PlainSerializer);
    }
}
