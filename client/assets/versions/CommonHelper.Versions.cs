using Newtonsoft.Json;

namespace Kestrun;

/// <content>The version files' texts.</content>
public static partial class CommonHelper
{
    /// <summary>Null for a text that is no version file.</summary>
    public static VersionFile? GetVersionFile(string text) => ReadJson<VersionFile>(text);

    internal static T? ReadJson<T>(string text) where T : class
    {
        try
        {
            return JsonConvert.DeserializeObject<T>(text);
        }
        catch (Exception e) when (e is JsonException or OverflowException or FormatException)
        {
            return null;
        }
    }
}
