using System.Security.Cryptography;
using System.Text;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Newtonsoft.Json.Serialization;

namespace Kestrun.Packer;

/// <summary>
/// What games ask their central web server, as files that any web server can give out: the list of servers, the news at the
/// login, and the newest version.
/// </summary>
/// <remarks>The content has the first two in "central", and beside them what else there is to tell of the version.</remarks>
internal sealed class CentralFiles
{
    private const string SERVERS = "server.json", NOTICE = "notice.json", INFO = "info.json";

    private static readonly string[] mStates = ["smooth", "busy", "full", "closed"];

    private readonly string mContent;
    private readonly string mServers;
    private readonly string mNotice;
    private readonly JObject mInfo;

    /// <exception cref="AssetException">One of the files is malformed; says what and where.</exception>
    public CentralFiles(string content)
    {
        mContent = Path.Combine(content, "central");
        mServers = Read(SERVERS, "[]", CheckServers);
        mNotice = Read(NOTICE, "{}", JObject.Parse);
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

    private string Read(string name, string otherwise, Func<string, object?> parse)
    {
        string file = Path.Combine(mContent, name);
        if (!File.Exists(file))
            return otherwise;
        TextFile.Check(file);
        string text = File.ReadAllText(file);
        try
        {
            parse(text);
            return text;
        }
        catch (JsonException e)
        {
            throw new AssetException(file, "", e.Message);
        }
    }

    /// <summary>Games leave out whom they don't understand.</summary>
    private static Server[] CheckServers(string text)
    {
        Server[] servers = JsonConvert.DeserializeObject<Server[]>(text)!;
        return Array.Find(servers, server => !mStates.Contains(server.State)) is { } strange
            ? throw new JsonException($"server {strange.Id} has the state \"{strange.State}\"{Advice.Meant(strange.State, mStates)}")
            : servers;
    }

    /// <summary>Games take nothing that names another kind of address, and would never begin.</summary>
    private static JObject CheckInfo(string text)
    {
        var info = JObject.Parse(text);
        foreach (string name in (string[])["cdn", "custom"])
            if (info[name]?.ToString() is { Length: > 0 } address && !App.IsWebAddress(address))
                throw new JsonException($"\"{name}\" wants something like https://game.example.org/, not {address}");
        return info;
    }

    private static string Md5(string text) => Convert.ToHexString(MD5.HashData(Encoding.UTF8.GetBytes(text)));

    /// <summary>One of the servers that players choose from, with the members that none can lack.</summary>
    [JsonObject(ItemRequired = Required.Always, NamingStrategyType = typeof(CamelCaseNamingStrategy))]
    private sealed record Server(
        string Id, Dictionary<string, string> Name, string State,
        string LoginServer, int LoginServerPort, string LogicServer, int LogicServerPort);
}
