using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>Reads JSON files of assets so that every problem can name its line.</summary>
public static class JsonAsset
{
    private static readonly JsonLoadSettings mStrict =
        new() { DuplicatePropertyNameHandling = DuplicatePropertyNameHandling.Error };
    private static readonly StrictNames mNames = new();

    /// <summary>What the parser says of the most frequent slips, and what it means.</summary>
    private static readonly (string Start, string Meaning)[] mSlips =
    [
        ("After parsing a value an unexpected character", "a comma or a bracket is missing before this"),
        ("Unexpected character encountered while parsing value", "this is no value; texts stand in quotes"),
        ("Error parsing ", "this is no value; texts stand in quotes"),
        ("Invalid property identifier character", "a name in quotes is wanted here"),
        ("Invalid JavaScript property identifier character", "a name in quotes is wanted here"),
        ("Unexpected end ", "the file ends before all brackets are closed"),
        ("JsonToken End", "another bracket has to be closed before this one"),
        ("Unterminated string", "a text has no closing quotes"),
    ];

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
            throw new AssetException(file, $"line {error.LineNumber}", Explain(error));
        }
    }

    /// <summary>Maps JSON to settings, the engine's own kinds of values included.</summary>
    /// <param name="find">Gives the objects that are named.</param>
    internal static JsonSerializer Mapper(Func<string, Type, EngineObject?> find) => JsonSerializer.Create(new()
    {
        Converters = { new EngineValues(find), new StrictValues() },
        ContractResolver = mNames,
        ObjectCreationHandling = ObjectCreationHandling.Replace,
    });

    /// <summary>Maps JSON to plain values, and says of what is wrong what would be right.</summary>
    public static JsonSerializer PlainMapper { get; } = JsonSerializer.Create(new()
    {
        Converters = { new StrictValues() },
        ContractResolver = mNames,
        ObjectCreationHandling = ObjectCreationHandling.Replace,
    });

    /// <exception cref="AssetException">A value doesn't fit; says which and where.</exception>
    public static T Convert<T>(string file, JObject json, JsonSerializer mapper) where T : class
    {
        try
        {
            return json.ToObject<T>(mapper)!;
        }
        catch (Exception error) when (IsBadValue(error))
        {
            (string place, string problem) = Describe(error, json);
            throw new AssetException(file, place, problem);
        }
    }

    /// <summary>Which value in a part of the file is wrong, with its line and what would be right.</summary>
    public static (string Place, string Problem) Describe(Exception error, JToken part)
    {
        string name = (part as JProperty)?.Name ?? "", place = PlaceOf(part);
        if (error is JsonSerializationException { Path: { Length: > 0 } path } known)
        {
            string above = part.Parent is null ? "" : part.Parent.Path;
            name = path.StartsWith(above, StringComparison.Ordinal) ? path[above.Length..].TrimStart('.') : path;
            place = $"line {known.LineNumber}";
        }
        return (place, name == "" ? Explain(error) : $"{name}: {Explain(error)}");
    }

    /// <summary>Whether an exception of the mapper is about the file, not about a fault of ours.</summary>
    internal static bool IsBadValue(Exception error) =>
        error is JsonException or FormatException or ArgumentException or OverflowException or InvalidCastException;

    private static string Explain(Exception error)
    {
        string message = WithoutPlace((error.InnerException ?? error).Message);
        string? meaning = Array.Find(mSlips, slip => message.StartsWith(slip.Start, StringComparison.Ordinal)).Meaning;
        return meaning ?? message;
    }

    /// <summary>Where a part of the file stands, for messages.</summary>
    public static string PlaceOf(IJsonLineInfo json) => json.HasLineInfo() ? $"line {json.LineNumber}" : "";

    /// <summary>The parser's messages end with the place in their own form.</summary>
    private static string WithoutPlace(string message)
    {
        int place = message.IndexOf(" Path '", StringComparison.Ordinal);
        return (place < 0 ? message : message[..place]).TrimEnd('.');
    }
}
