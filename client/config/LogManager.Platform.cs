using System.Text.RegularExpressions;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <content>Loads the platform settings, which are a file in the game's package.</content>
public sealed partial class LogManager
{
    private const string PLATFORM_FILE = "platform.txt";
    private const string PUBLISH_FILE = "publish.txt";
    private const string VERSION_KEY = "verInfo";
    private const string SERVER_KEY = "serverKey";

    // The version text has five parts, separated by "_". The fourth one is the resource version.
    private const int VERSION_PART_COUNT = 5;
    private const int RESOURCE_PART_INDEX = 3;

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
            // The log must work even if the settings file has an error.
            LogHelper.Error($"{PLATFORM_FILE}: {e.Message}");
        }
    }

    /// <summary>Puts the resource version of the package into the version text of the settings.</summary>
    private static void SetResourceVersion(JObject settings)
    {
        string version = (string?)settings[VERSION_KEY] ?? "";
        string[] parts = version.Split('_');
        if (parts.Length != VERSION_PART_COUNT)
            return;
        string? resVersion = LoadResVersionInPack();
        if (resVersion is null)
            return;
        parts[RESOURCE_PART_INDEX] = resVersion;
        settings[VERSION_KEY] = string.Join('_', parts);
    }

    /// <summary>
    /// Returns the resource version with which the package was published, or null if the package doesn't contain this
    /// version.
    /// </summary>
    public static string? LoadResVersionInPack()
    {
        string folder = ResourceHelper.GetPlatformFolderName(App.Platform);
        string text = ReadPackageFile(Path.Combine(folder, PUBLISH_FILE)) ?? "";
        foreach (Match match in ResVersionPattern().Matches(text))
        {
            if (ulong.TryParse(match.Groups[1].Value, out ulong version))
                return version.ToString();
        }
        return null;
    }

    private static JObject? LoadPlatformJson()
    {
        string? text = ReadPackageFile(PLATFORM_FILE);
        if (string.IsNullOrEmpty(text))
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
    private static partial Regex ResVersionPattern();
}
