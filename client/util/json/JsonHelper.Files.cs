using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <content>Reads the JSON text resources of the game's content.</content>
public static partial class JsonHelper
{
    /// <summary>How tokens are read: texts that look like dates stay texts.</summary>
    internal static readonly JsonSerializerSettings TokenSettings = new() { DateParseHandling = DateParseHandling.None };

    /// <summary>The document of a text resource, null when it is missing or empty.</summary>
    public static JsonValue? GetJsonData(string sPath, bool bNeedCache = true)
    {
        string text = ResourceHelper.LoadTxt(sPath, bNeedCache);
        return string.IsNullOrEmpty(text) ? null : JsonValue.Parse(text);
    }

    /// <summary>The top-level members of a text resource; none when it can't be read.</summary>
    [Given]
    public static Dictionary<string, JsonValue?> ParseJsonFile(string sFile, bool bNeedCache = true)
    {
        try
        {
            return new(GetJsonData(sFile, bNeedCache)?.Members ?? []);
        }
        catch (Exception e) when (e is JsonException or InvalidOperationException)
        {
            LogHelper.Error($"JsonHelper: ParseJsonFile {sFile} error ");
            LogHelper.Error(e.Message);
            return [];
        }
    }

    /// <inheritdoc cref="ParseJsonFile"/>
    public static Dictionary<string, JToken> ParseJsonFileEx(string sFile, bool bNeedCache = true)
    {
        string text = ResourceHelper.LoadTxt(sFile, bNeedCache);
        if (string.IsNullOrEmpty(text))
            return [];
        try
        {
            return JsonConvert.DeserializeObject<Dictionary<string, JToken>>(text, TokenSettings) ?? [];
        }
        catch (JsonException e)
        {
            LogHelper.Error($"JsonHelper: ParseJsonFileEx {sFile} error ");
            LogHelper.Error(e.Message);
            return [];
        }
    }
}
