using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <content>Reads JSON files from the game's assets.</content>
public static partial class JsonHelper
{
    /// <summary>The settings for reading JSON tokens. A text that looks like a date remains a text.</summary>
    internal static readonly JsonSerializerSettings TokenSettings = new() { DateParseHandling = DateParseHandling.None };

    /// <summary>Returns the document in a text resource, or null if the resource is missing or empty.</summary>
    public static JsonValue? GetJsonData(string sPath, bool bNeedCache = true)
    {
        string text = ResourceHelper.LoadTxt(sPath, bNeedCache);
        return string.IsNullOrEmpty(text) ? null : JsonValue.Parse(text);
    }

    /// <summary>Returns the top-level members of a text resource, or an empty dictionary if it can't be read.</summary>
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
