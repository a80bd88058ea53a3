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
    private const string TEXTS_FORM = "a text for each language, such as { \"en\": \"Hello\" }";
    private const string HOST_FORM = "the name of a computer, such as \"game.example.org\", or its IP address";
    private const string PORT_FORM = "a whole number from 1 to 65535";

    /// <summary>
    /// The members that each server in the list must have. Games ignore servers that they can't read. The form is the
    /// description of a valid value in error messages.
    /// </summary>
    private static readonly (string Name, string Form, Predicate<JToken?> IsValid)[] mServerMembers =
    [
        ("id", "a text in quotes", IsText),
        ("name", TEXTS_FORM, IsTextByLanguage),
        ("state", "\"smooth\", \"busy\", \"full\" or \"closed\"", state => $"{state}" is "smooth" or "busy" or "full" or "closed"),
        ("loginServer", HOST_FORM, IsHost),
        ("loginServerPort", PORT_FORM, IsPort),
        ("logicServer", HOST_FORM, IsHost),
        ("logicServerPort", PORT_FORM, IsPort),
    ];

    private readonly string mFolder;
    private readonly string mServers;
    private readonly string mNotice;
    private readonly JObject mInfo;

    /// <exception cref="AssetException">
    /// One of the files is malformed. The exception says what is wrong and where.
    /// </exception>
    public CentralFiles(string content)
    {
        mFolder = Path.Combine(content, "central");
        mServers = ReadFile(SERVERS, "[]", CheckServers);
        mNotice = ReadFile(NOTICE, "{}", CheckNotice);
        mInfo = JObject.Parse(ReadFile(INFO, "{}", CheckInfo));
    }

    /// <summary>
    /// Writes the server list and the login notice. This must happen before <see cref="PublishVersion"/>, because games
    /// download these files as soon as they find the new version.
    /// </summary>
    public void WriteServersAndNotice(string web, string channel)
    {
        Publisher.WriteIfChanged(Path.Combine(web, "central", SERVERS), mServers);
        Publisher.WriteIfChanged(Path.Combine(web, "central", NOTICE), mNotice);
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
            ["server"] = Publisher.ComputeMd5(mServers),
            ["notice"] = Publisher.ComputeMd5(mNotice),
        };
        info.Merge(mInfo);
        Publisher.WriteIfChanged(Path.Combine(web, $"static/md5/{channel}.json"), Publisher.ToJson(info));
    }

    /// <param name="fallback">The text that is returned if the file doesn't exist.</param>
    private string ReadFile(string name, string fallback, Action<string, JToken> check)
    {
        string file = Path.Combine(mFolder, name);
        if (!File.Exists(file))
            return fallback;
        TextEncoding.Check(file);
        string text = File.ReadAllText(file);
        // The JSON reader accepts only objects, but some of these files contain a list. So put the text into an object.
        JObject wrapper = JsonAsset.Parse(file, Encoding.UTF8.GetBytes($"{{\"\":{text}}}"));
        check(file, wrapper.PropertyValues().First());
        return text;
    }

    private static void CheckServers(string file, JToken servers)
    {
        if (servers is not JArray)
            throw new AssetException(file, JsonAsset.GetPlace(servers), "must be a list of servers, in brackets");
        foreach (JToken server in servers)
            foreach ((string name, string form, Predicate<JToken?> isValid) in mServerMembers)
                CheckMember(file, server, name, form, isValid);
    }

    private static void CheckMember(string file, JToken parent, string name, string form, Predicate<JToken?> isValid)
    {
        JToken? value = (parent as JObject)?[name];
        if (isValid(value))
            return;
        if (value is null)
            throw new AssetException(file, JsonAsset.GetPlace(parent), $"{name}: is missing; it must be {form}");
        throw new AssetException(file, JsonAsset.GetPlace(value), $"{name}: must be {form}, not {value.ToString(Formatting.None)}");
    }

    private static bool IsText(JToken? value) => value is { Type: JTokenType.String };
    private static bool IsTextByLanguage(JToken? value) => value is JObject { Count: > 0 } texts && texts.PropertyValues().All(IsText);
    private static bool IsHost(JToken? value) => IsText(value) && Uri.CheckHostName($"{value}") != UriHostNameType.Unknown;
    private static bool IsPort(JToken? value) => value is { Type: JTokenType.Integer } && (long)value is > 0 and <= ushort.MaxValue;

    /// <summary>Checks the login notice. Games show it only if it has both texts.</summary>
    private static void CheckNotice(string file, JToken notice)
    {
        if (!notice.HasValues)
            return;
        CheckMember(file, notice, "title", TEXTS_FORM, IsTextByLanguage);
        CheckMember(file, notice, "text", TEXTS_FORM, IsTextByLanguage);
    }

    /// <summary>
    /// Checks the addresses in the information about the version. If one of them isn't a web address, games refuse the
    /// whole file and can't start.
    /// </summary>
    private static void CheckInfo(string file, JToken info)
    {
        if (info is not JObject)
            throw new AssetException(file, JsonAsset.GetPlace(info), "must be an object, in braces");
        CheckAddress(file, info["cdn"]);
        CheckAddress(file, info["custom"]);
        foreach (JToken address in info.SelectTokens("other.updateUrl.url.*"))
            CheckAddress(file, address);
    }

    /// <exception cref="AssetException">The address isn't that of a web server.</exception>
    public static void CheckAddress(string file, JToken? address)
    {
        string text = $"{address}";
        if (address is null || text == "" || App.IsWebAddress(text))
            return;
        string name = ((JProperty)address.Parent!).Name;
        throw new AssetException(file, JsonAsset.GetPlace(address),
            $"{name}: must be a web address such as https://game.example.org/, not {text}");
    }
}
