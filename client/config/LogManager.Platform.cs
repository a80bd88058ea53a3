using System.Text.RegularExpressions;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <content>The platform's settings, which come with the package.</content>
public sealed partial class LogManager
{
    private const string PLATFORM_FILE = "platform.txt";
    private const string PUBLISH_FILE = "publish.txt";
    private const string VERSION_KEY = "verInfo";
    private const string SERVER_KEY = "serverKey";
    private const int VERSION_PARTS = 5;
    private const int RESOURCE_PART = 3;

    private readonly KeyValueConfig mPlatformCfg = new();

    public KeyValueConfig GetPlatFormCfg() => mPlatformCfg;

    public void LoadPlatFormCfg()
    {
        if (LoadPlatformJson() is not { } settings)
        {
            LogHelper.Error("Can not load platform file.");
            return;
        }
        try
        {
            SetResourceVersion(settings);
            if (GlobalContext.webServer is { } server)
                settings[SERVER_KEY] = server;
            mPlatformCfg.Merge(settings);
        }
        catch (Exception e)
        {
            // A slip in the file mustn't take the log away.
            LogHelper.Error($"{PLATFORM_FILE}: {e.Message}");
        }
    }

    private static void SetResourceVersion(JObject settings)
    {
        string[] version = ((string?)settings[VERSION_KEY] ?? "").Split('_');
        if (version.Length != VERSION_PARTS || LoadResVersionInPack() is not { } resVersion)
            return;
        version[RESOURCE_PART] = resVersion;
        settings[VERSION_KEY] = string.Join('_', version);
    }

    /// <summary>The resource version that the package was published with.</summary>
    public static string? LoadResVersionInPack()
    {
        string folder = ResourceHelper.GetPlatformFolderName(App.Platform);
        string? text = ReadPackageFile(Path.Combine(folder, PUBLISH_FILE));
        foreach (Match match in ResVersion().Matches(text ?? ""))
            if (ulong.TryParse(match.Groups[1].Value, out ulong version))
                return version.ToString();
        return null;
    }

    private static JObject? LoadPlatformJson()
    {
        if (ReadPackageFile(PLATFORM_FILE) is not { Length: > 0 } text)
            return null;
        try
        {
            return JsonConvert.DeserializeObject<JObject>(text, JsonHelper.TokenSettings);
        }
        catch (JsonException)
        {
            return null;
        }
    }

    private static string? ReadPackageFile(string name)
    {
        string path = Path.Combine(App.PackagePath, name);
        return File.Exists(path) ? File.ReadAllText(path) : null;
    }

    [GeneratedRegex("""
        "resVersion"\s*:\s*([0-9]+)
        """)]
    private static partial Regex ResVersion();
}
