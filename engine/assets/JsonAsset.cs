using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>Reads the JSON files of assets. Error messages name the line of the mistake.</summary>
public static class JsonAsset
{
    private static readonly JsonLoadSettings mLoadSettings =
        new() { DuplicatePropertyNameHandling = DuplicatePropertyNameHandling.Error };
    private static readonly StrictContractResolver mContracts = new();

    /// <summary>
    /// Messages of the parser for frequent mistakes: how each of them begins, and the text that replaces it.
    /// </summary>
    private static readonly (string Start, string Meaning)[] mMistakes =
    [
        ("After parsing a value an unexpected character", "a comma or a bracket is missing before this"),
        ("Unexpected character encountered while parsing value", "this isn't a valid value; a text must be in quotes"),
        ("Error parsing ", "this isn't a valid value; a text must be in quotes"),
        ("Invalid property identifier character", "expected a name in quotes"),
        ("Invalid JavaScript property identifier character", "expected a name in quotes"),
        ("Unexpected end ", "the file ends before all brackets are closed"),
        ("JsonToken End", "another bracket must be closed before this one"),
        ("Unterminated string", "a text has no closing quotes"),
    ];

    /// <exception cref="AssetException">The text isn't a JSON object.</exception>
    public static JObject Parse(string file, byte[] bytes)
    {
        try
        {
            using var text = new StreamReader(new MemoryStream(bytes), Encoding.UTF8);
            using var reader = new JsonTextReader(text) { DateParseHandling = DateParseHandling.None };
            JObject json = JObject.Load(reader, mLoadSettings);
            if (reader.Read())
                throw new AssetException(file, $"line {reader.LineNumber}", "there is more text after the closing bracket");
            return json;
        }
        catch (JsonReaderException error)
        {
            throw new AssetException(file, $"line {error.LineNumber}", Explain(error));
        }
    }

    /// <summary>
    /// Creates a serializer that reads the settings in asset files, including values of the engine's own types.
    /// </summary>
    /// <param name="find">Returns the object to which a name in the file refers.</param>
    internal static JsonSerializer CreateSerializer(Func<string, Type, EngineObject?> find) => JsonSerializer.Create(new()
    {
        Converters = { new EngineValueConverter(find), new StrictValueConverter() },
        ContractResolver = mContracts,
        ObjectCreationHandling = ObjectCreationHandling.Replace,
    });

    /// <summary>
    /// A serializer for files without the engine's own types. Its error messages say what a correct value looks like.
    /// </summary>
    public static JsonSerializer PlainSerializer { get; } = JsonSerializer.Create(new()
    {
        Converters = { new StrictValueConverter() },
        ContractResolver = mContracts,
        ObjectCreationHandling = ObjectCreationHandling.Replace,
    });

    /// <exception cref="AssetException">A value has the wrong form. The message says which one and where.</exception>
    public static T Convert<T>(string file, JObject json, JsonSerializer serializer) where T : class
    {
        try
        {
            return json.ToObject<T>(serializer)!;
        }
        catch (Exception error) when (IsContentError(error))
        {
            (string place, string problem) = DescribeError(error, json);
            throw new AssetException(file, place, problem);
        }
    }

    /// <summary>Returns the place and the text of an error message about a wrong value in a part of the file.</summary>
    public static (string Place, string Problem) DescribeError(Exception error, JToken part)
    {
        string name = (part as JProperty)?.Name ?? "";
        string place = GetPlace(part);
        if (error is JsonSerializationException valueError && !string.IsNullOrEmpty(valueError.Path))
        {
            // The error names the exact value, with its path from the start of the file. The message only gives the path
            // from the part that contains the value.
            name = valueError.Path;
            string parentPath = part.Parent is null ? "" : part.Parent.Path;
            if (name.StartsWith(parentPath, StringComparison.Ordinal))
                name = name[parentPath.Length..].TrimStart('.');
            place = $"line {valueError.LineNumber}";
        }
        return (place, name == "" ? Explain(error) : $"{name}: {Explain(error)}");
    }

    /// <summary>
    /// Returns true if the serializer threw the exception because of a mistake in the file, and not because of a fault
    /// in our code.
    /// </summary>
    internal static bool IsContentError(Exception error) =>
        error is JsonException or FormatException or ArgumentException or OverflowException or InvalidCastException;

    private static string Explain(Exception error)
    {
        string message = RemovePlace((error.InnerException ?? error).Message);
        foreach ((string start, string meaning) in mMistakes)
            if (message.StartsWith(start, StringComparison.Ordinal))
                return meaning;
        return message;
    }

    /// <summary>Returns the line of a part of the file, for error messages.</summary>
    public static string GetPlace(IJsonLineInfo json) => json.HasLineInfo() ? $"line {json.LineNumber}" : "";

    /// <summary>
    /// Removes the place from the end of a message from the parser, because our own messages give the place in another
    /// form.
    /// </summary>
    private static string RemovePlace(string message)
    {
        int place = message.IndexOf(" Path '", StringComparison.Ordinal);
        return (place < 0 ? message : message[..place]).TrimEnd('.');
    }
}
