using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// The files that games request from the central web server: the list of game servers, the login notice, and the newest
/// version. Any web server can provide them.
/// </summary>
/// <remarks>
/// The content's folder "central" contains the first two, and "info.json" with further information about the version.
/// </remarks>
internal sealed class CentralFiles
{
    private const string SERVERS = "server.json", NOTICE = "notice.json", INFO = "info.json";
    private const string HOST_FORM = "\"game.example.org\" or the like", PORT_FORM = "a whole number from 1 to 65535";

    /// <summary>The members that each server in the list must have. Games ignore servers that they can't read.</summary>
    private static readonly (string Name, string Form, Predicate<JToken?> IsValid)[] mServerMembers =
    [
        ("id", "a text in quotes", IsText),
        ("name", "a text for each language, in braces", IsTextByLanguage),
        ("state", "\"smooth\", \"busy\", \"full\" or \"closed\"", state => $"{state}" is "smooth" or "busy" or "full" or "closed"),
        ("loginServer", HOST_FORM, IsHost),
        ("loginServerPort", PORT_FORM, IsPort),
        ("logicServer", HOST_FORM, IsHost),
        ("logicServerPort", PORT_FORM, IsPort),
    ];

    private readonly string mContent;
    private readonly string mServers;
    private readonly string mNotice;
    private readonly JObject mInfo;

    /// <exception cref="AssetException">
    /// One of the files is malformed. The exception says what is wrong and where.
    /// </exception>
    public CentralFiles(string content)
    {
        mContent = Path.Combine(content, "central");
        mServers = ReadFile(SERVERS, "[]", CheckServers);
        mNotice = ReadFile(NOTICE, "{}", CheckNotice);
        mInfo = JObject.Parse(ReadFile(INFO, "{}", CheckInfo));
    }

    /// <summary>
    /// Writes the server list and the login notice. This must happen before <see cref="PublishVersion"/>, because games
    /// download these files as soon as they find the new version.
    /// </summary>
    public void WriteLists(string web, string channel)
    {
        foreach ((string name, string text) in (ReadOnlySpan<(string, string)>)[(SERVERS, mServers), (NOTICE, mNotice)])
            Publisher.WriteIfChanged(Path.Combine(web, "central", name), text);
        Publisher.WriteIfChanged(Path.Combine(web, $"static/server/{channel}.json"), mServers);
        Publisher.WriteIfChanged(Path.Combine(web, $"static/notice/login/{channel}.json"), mNotice);
    }

    /// <summary>
    /// Publishes the number of the version. From now on, games find the new version and can download it.
    /// </summary>
    public void PublishVersion(string web, string channel, PublishSettings settings)
    {
        var info = new JObject
        {
            ["version"] = settings.AppVersion,
            ["resource_version"] = settings.ResVersion,
            ["cdn"] = settings.Address,
            ["server"] = ComputeMd5(mServers),
            ["notice"] = ComputeMd5(mNotice),
        };
        info.Merge(mInfo);
        Publisher.WriteIfChanged(Path.Combine(web, $"static/md5/{channel}.json"), Publisher.ToJson(info));
    }

    private string ReadFile(string name, string otherwise, Action<string, JToken> check)
    {
        string file = Path.Combine(mContent, name);
        if (!File.Exists(file))
            return otherwise;
        TextEncoding.Check(file);
        string text = File.ReadAllText(file);
        // The JSON reader accepts only objects, but some of these files contain a list. So put the text into an object.
        check(file, JsonAsset.Parse(file, Encoding.UTF8.GetBytes($"{{\"\":{text}}}")).First!.First!);
        return text;
    }

    private static void CheckServers(string file, JToken all)
    {
        if (all is not JArray)
            throw new AssetException(file, JsonAsset.GetPlace(all), "wants to be a list of servers, in brackets");
        foreach (JToken server in all)
            foreach ((string name, string form, Predicate<JToken?> isValid) in mServerMembers)
                if ((server as JObject)?[name] is var value && !isValid(value))
                    throw new AssetException(file, JsonAsset.GetPlace(value ?? server),
                        $"{name}: wants {form}{(value is null ? "" : $", not {value.ToString(Formatting.None)}")}");
    }

    private static bool IsText(JToken? value) => value is { Type: JTokenType.String };
    private static bool IsTextByLanguage(JToken? value) => value is JObject { Count: > 0 } texts && texts.PropertyValues().All(IsText);
    private static bool IsHost(JToken? value) => IsText(value) && Uri.CheckHostName($"{value}") != UriHostNameType.Unknown;
    private static bool IsPort(JToken? value) => value is { Type: JTokenType.Integer } && (long)value is > 0 and <= ushort.MaxValue;

    /// <summary>Checks the login notice. Games show it only if it has both texts.</summary>
    private static void CheckNotice(string file, JToken notice)
    {
        foreach (string name in notice.HasValues ? (string[])["title", "text"] : [])
            if ((notice as JObject)?[name] is var value && !IsTextByLanguage(value))
                throw new AssetException(file, JsonAsset.GetPlace(value ?? notice), $"{name}: wants a text for each language, in braces");
    }

    /// <summary>
    /// Checks the addresses in the information about the version. If one of them isn't a web address, games refuse the
    /// whole file and can't start.
    /// </summary>
    private static void CheckInfo(string file, JToken info)
    {
        if (info is not JObject)
            throw new AssetException(file, JsonAsset.GetPlace(info), "wants to be an object, in braces");
        foreach (JToken? address in (JToken?[])[info["cdn"], info["custom"], .. info.SelectTokens("other.updateUrl.url.*")])
            CheckAddress(file, address);
    }

    /// <exception cref="AssetException">The address isn't that of a web server.</exception>
    public static void CheckAddress(string file, JToken? address)
    {
        if (address is not null && $"{address}" is { Length: > 0 } text && !App.IsWebAddress(text))
            throw new AssetException(file, JsonAsset.GetPlace(address),
                $"{((JProperty)address.Parent!).Name}: wants something like https://game.example.org/, not {text}");
    }

    private static string ComputeMd5(string text) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));
}
