using Newtonsoft.Json;

namespace Kestrun;

/// <content>Parses version files and other JSON texts.</content>
public static partial class CommonHelper
{
    /// <summary>Parses the text of a version file.</summary>
    /// <returns>Null if the text isn't a version file.</returns>
    public static VersionFile? GetVersionFile(string text) => ParseJson<VersionFile>(text);

    /// <summary>Parses a JSON text.</summary>
    /// <returns>Null if the text isn't valid JSON, or doesn't fit the type.</returns>
    internal static T? ParseJson<T>(string text) where T : class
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
