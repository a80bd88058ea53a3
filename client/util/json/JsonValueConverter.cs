/*
 * Converts between the token stream of Newtonsoft.Json and JsonValue trees. Writing is left to the
 * value itself, while reading recurses through Read, which picks a branch by the current token.
 * Each read method starts on the first token of its value and leaves the reader on the last one,
 * so the loops for objects and arrays can advance by exactly one token.
 */
using System.Globalization;
using System.Numerics;
using Newtonsoft.Json;

namespace Kestrun;

/// <summary>
/// Lets the JSON serializer read and write a <see cref="JsonValue"/>, alone or as a member of any other object.
/// </summary>
internal sealed class JsonValueConverter : JsonConverter<JsonValue>
{
    public override void WriteJson(JsonWriter writer, JsonValue? value, JsonSerializer serializer) =>
        value!.WriteTo(writer);

    public override JsonValue? ReadJson(JsonReader reader, Type objectType, JsonValue? existingValue,
        bool hasExistingValue, JsonSerializer serializer)
    {
        // A text that looks like a date remains a text.
        reader.DateParseHandling = DateParseHandling.None;
        return Read(reader);
    }

    private static JsonValue? Read(JsonReader reader) => reader.TokenType switch
    {
        JsonToken.StartObject => ReadObject(reader),
        JsonToken.StartArray => ReadArray(reader),
        JsonToken.Integer => ReadInteger(reader),
        JsonToken.Float => Convert.ToDouble(reader.Value, CultureInfo.InvariantCulture),
        JsonToken.String => (string)reader.Value!,
        JsonToken.Boolean => (bool)reader.Value!,
        JsonToken.Null => null,
        _ => throw new JsonSerializationException($"Unexpected {reader.TokenType} at '{reader.Path}'."),
    };

    private static JsonValue ReadObject(JsonReader reader)
    {
        JsonValue result = JsonValue.CreateObject();
        while (ReadNextToken(reader) != JsonToken.EndObject)
        {
            string name = (string)reader.Value!;
            ReadNextToken(reader);
            // A repeated name overwrites the earlier value: {"a":1,"a":2} gives one member with
            // the value 2.
            result[name] = Read(reader);
        }
        return result;
    }

    private static JsonValue ReadArray(JsonReader reader)
    {
        JsonValue result = JsonValue.CreateArray();
        while (ReadNextToken(reader) != JsonToken.EndArray)
            result.Add(Read(reader));
        return result;
    }

    /// <summary>
    /// The order of the cases matters: 2147483647 becomes an Int, 2147483648 fails the range test
    /// and becomes a Long, and a number beyond 64 bits becomes a Double, which can lose digits. The
    /// cast to JsonValue fixes the type of the switch; with bare numbers, all results would be
    /// widened to double.
    /// </summary>
    private static JsonValue ReadInteger(JsonReader reader) => reader.Value switch
    {
        long value and >= int.MinValue and <= int.MaxValue => (JsonValue)(int)value,
        long value => value,
        BigInteger value => (double)value,
        _ => throw new JsonSerializationException($"Unexpected integer '{reader.Value}' at '{reader.Path}'."),
    };

    /// <summary>Moves to the next token that isn't a comment.</summary>
    private static JsonToken ReadNextToken(JsonReader reader)
    {
        // Running out of text throws, so the callers' loops end even if a closing bracket is
        // missing.
        do
        {
            if (!reader.Read())
                throw new JsonSerializationException($"The text ends inside '{reader.Path}'.");
        }
        while (reader.TokenType == JsonToken.Comment);
        return reader.TokenType;
    }
}
