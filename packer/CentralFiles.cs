using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// What games ask their central web server, as files that any web server can give out: the list of servers, the news at the
/// login, and the newest version.
/// </summary>
/// <remarks>The content has the first two in "central", and beside them what else there is to tell of the version.</remarks>
internal sealed class CentralFiles
{
    private const string SERVERS = "server.json", NOTICE = "notice.json", INFO = "info.json";
    private const string HOST = "\"game.example.org\" or the like", PORT = "a whole number from 1 to 65535";

    /// <summary>What games need to know of each server. They leave out whom they don't understand.</summary>
    private static readonly (string Name, string Form, Predicate<JToken?> Fits)[] mMembers =
    [
        ("id", "a text in quotes", IsText),
        ("name", "a text for each language, in braces", IsInLanguages),
        ("state", "\"smooth\", \"busy\", \"full\" or \"closed\"", state => $"{state}" is "smooth" or "busy" or "full" or "closed"),
        ("loginServer", HOST, IsHost),
        ("loginServerPort", PORT, IsPort),
        ("logicServer", HOST, IsHost),
        ("logicServerPort", PORT, IsPort),
    ];

    private readonly string mContent;
    private readonly string mServers;
    private readonly string mNotice;
    private readonly JObject mInfo;

    /// <exception cref="AssetException">One of the files is malformed; says what and where.</exception>
    public CentralFiles(string content)
    {
        mContent = Path.Combine(content, "central");
        mServers = Read(SERVERS, "[]", CheckServers);
        mNotice = Read(NOTICE, "{}", CheckNotice);
        mInfo = JObject.Parse(Read(INFO, "{}", CheckInfo));
    }

    /// <summary>The lists, which a version needs to be there before anybody hears of it.</summary>
    public void WriteLists(string web, string channel)
    {
        foreach ((string name, string text) in (ReadOnlySpan<(string, string)>)[(SERVERS, mServers), (NOTICE, mNotice)])
            Publisher.WriteText(Path.Combine(web, "central", name), text);
        Publisher.WriteText(Path.Combine(web, $"static/server/{channel}.json"), mServers);
        Publisher.WriteText(Path.Combine(web, $"static/notice/login/{channel}.json"), mNotice);
    }

    /// <summary>From now on games know of the version.</summary>
    public void Announce(string web, string channel, PublishSettings settings)
    {
        var info = new JObject
        {
            ["version"] = settings.AppVersion,
            ["resource_version"] = settings.ResVersion,
            ["cdn"] = settings.Address,
            ["server"] = Md5(mServers),
            ["notice"] = Md5(mNotice),
        };
        info.Merge(mInfo);
        Publisher.WriteText(Path.Combine(web, $"static/md5/{channel}.json"), Publisher.ToJson(info));
    }

    private string Read(string name, string otherwise, Action<string, JToken> check)
    {
        string file = Path.Combine(mContent, name);
        if (!File.Exists(file))
            return otherwise;
        TextFile.Check(file);
        string text = File.ReadAllText(file);
        // Not all of them are objects, which the reader wants.
        check(file, JsonAsset.Parse(file, Encoding.UTF8.GetBytes($"{{\"\":{text}}}")).First!.First!);
        return text;
    }

    private static void CheckServers(string file, JToken all)
    {
        if (all is not JArray)
            throw new AssetException(file, JsonAsset.PlaceOf(all), "wants to be a list of servers, in brackets");
        foreach (JToken server in all)
            foreach ((string name, string form, Predicate<JToken?> fits) in mMembers)
                if ((server as JObject)?[name] is var value && !fits(value))
                    throw new AssetException(file, JsonAsset.PlaceOf(value ?? server),
                        $"{name}: wants {form}{(value is null ? "" : $", not {value.ToString(Formatting.None)}")}");
    }

    private static bool IsText(JToken? value) => value is { Type: JTokenType.String };
    private static bool IsInLanguages(JToken? value) => value is JObject { Count: > 0 } texts && texts.PropertyValues().All(IsText);
    private static bool IsHost(JToken? value) => IsText(value) && Uri.CheckHostName($"{value}") != UriHostNameType.Unknown;
    private static bool IsPort(JToken? value) => value is { Type: JTokenType.Integer } && (long)value is > 0 and <= ushort.MaxValue;

    /// <summary>Without both texts nobody sees it.</summary>
    private static void CheckNotice(string file, JToken notice)
    {
        foreach (string name in notice.HasValues ? (string[])["title", "text"] : [])
            if ((notice as JObject)?[name] is var value && !IsInLanguages(value))
                throw new AssetException(file, JsonAsset.PlaceOf(value ?? notice), $"{name}: wants a text for each language, in braces");
    }

    /// <summary>Games take nothing that names another kind of address, and would never begin.</summary>
    private static void CheckInfo(string file, JToken info)
    {
        if (info is not JObject)
            throw new AssetException(file, JsonAsset.PlaceOf(info), "wants to be an object, in braces");
        foreach (JToken? address in (JToken?[])[info["cdn"], info["custom"], .. info.SelectTokens("other.updateUrl.url.*")])
            CheckAddress(file, address);
    }

    /// <exception cref="AssetException">It leads to no web server.</exception>
    public static void CheckAddress(string file, JToken? address)
    {
        if (address is not null && $"{address}" is { Length: > 0 } text && !App.IsWebAddress(text))
            throw new AssetException(file, JsonAsset.PlaceOf(address),
                $"{((JProperty)address.Parent!).Name}: wants something like https://game.example.org/, not {text}");
    }

    private static string Md5(string text) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));
}
