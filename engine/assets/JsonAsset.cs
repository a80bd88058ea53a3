using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>Reads JSON files of assets so that every problem can name its line.</summary>
public static class JsonAsset
{
    private static readonly JsonLoadSettings mStrict =
        new() { DuplicatePropertyNameHandling = DuplicatePropertyNameHandling.Error };

    /// <exception cref="AssetException">The text isn't a JSON object.</exception>
    public static JObject Parse(string file, byte[] bytes)
    {
        try
        {
            using var text = new StreamReader(new MemoryStream(bytes), Encoding.UTF8);
            using var reader = new JsonTextReader(text) { DateParseHandling = DateParseHandling.None };
            JObject json = JObject.Load(reader, mStrict);
            if (reader.Read())
                throw new AssetException(file, $"line {reader.LineNumber}", "goes on after its end");
            return json;
        }
        catch (JsonReaderException error)
        {
            throw new AssetException(file, $"line {error.LineNumber}", WithoutPlace(error.Message));
        }
    }

    /// <summary>Maps JSON to settings, the engine's own kinds of values included.</summary>
    /// <param name="find">Gives the objects that are named.</param>
    internal static JsonSerializer Mapper(Func<string, Type, EngineObject?> find) => JsonSerializer.Create(new()
    {
        Converters = { new EngineValues(find) },
        MissingMemberHandling = MissingMemberHandling.Error,
        ObjectCreationHandling = ObjectCreationHandling.Replace,
    });

    /// <exception cref="AssetException">A value doesn't fit; says which and where.</exception>
    internal static T Convert<T>(AssetSource source, JObject json, Func<string, Type, EngineObject?> find) where T : class
    {
        try
        {
            return json.ToObject<T>(Mapper(find))!;
        }
        catch (Exception error) when (IsBadValue(error))
        {
            int line = error is JsonSerializationException { LineNumber: > 0 } at ? at.LineNumber : 0;
            throw new AssetException(source.Path, line > 0 ? $"line {line}" : PlaceOf(json), Explain(error));
        }
    }

    /// <summary>Whether an exception of the mapper is about the file, not about a fault of ours.</summary>
    internal static bool IsBadValue(Exception error) =>
        error is JsonException or FormatException or ArgumentException or OverflowException or InvalidCastException;

    internal static string Explain(Exception error) => WithoutPlace((error.InnerException ?? error).Message);

    /// <summary>Where a part of the file stands, for messages.</summary>
    public static string PlaceOf(IJsonLineInfo json) => json.HasLineInfo() ? $"line {json.LineNumber}" : "";

    /// <summary>The parser's messages end with the place in their own form.</summary>
    private static string WithoutPlace(string message)
    {
        int place = message.IndexOf(" Path '", StringComparison.Ordinal);
        return (place < 0 ? message : message[..place]).TrimEnd('.');
    }
}
