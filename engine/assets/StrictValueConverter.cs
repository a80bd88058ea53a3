using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Newtonsoft.Json.Serialization;

namespace Engine;

/// <summary>
/// Reads plain values and lists from files that people write. Without this class, the serializer would round numbers,
/// report a whole list because of one wrong value, and name .NET types in its messages.
/// </summary>
public sealed class StrictValueConverter : JsonConverter
{
    public override bool CanWrite => false;

    public override bool CanConvert(Type type) =>
        type.IsEnum || type.IsPrimitive || type == typeof(string) || type.IsArray && type.GetArrayRank() == 1;

    public override object? ReadJson(JsonReader reader, Type type, object? existing, JsonSerializer serializer)
    {
        JToken json = ReadToken(reader);
        if (type.IsArray && json is JArray list)
            return ReadList(list, type.GetElementType()!, serializer);
        return json.Type == JTokenType.Null && !type.IsValueType ? null : ReadValue(json, type);
    }

    public override void WriteJson(JsonWriter writer, object? value, JsonSerializer serializer) =>
        throw new NotSupportedException();

    /// <summary>Returns the JSON at the reader's position, with its line number.</summary>
    internal static JToken ReadToken(JsonReader reader)
    {
        if (reader is not JTokenReader { CurrentToken: { } json })
            return JToken.Load(reader);
        // The text was parsed before. Return the existing token, because only that one has its line number.
        reader.Skip();
        return json;
    }

    internal static object? ReadValue(JToken json, Type type)
    {
        try
        {
            if (json is JValue && !IsWrongKind(json, type))
            {
                object? value = json.ToObject(type);
                if (IsValidEnumValue(value, type))
                    return value;
            }
        }
        catch (Exception error) when (JsonAsset.IsContentError(error))
        {
            // The exception below explains the mistake better than the one that was caught.
        }
        throw CreateError(json, type);
    }

    internal static JsonSerializationException CreateError(JToken json, Type type) =>
        new($"{json.ToString(Formatting.None)} isn't {Advice.DescribeValue(type)}",
            json.Path, ((IJsonLineInfo)json).LineNumber, linePosition: 0, innerException: null);

    private static Array ReadList(JArray json, Type type, JsonSerializer serializer)
    {
        var list = Array.CreateInstance(type, json.Count);
        for (int i = 0; i < json.Count; i++)
            list.SetValue(json[i].ToObject(type, serializer), i);
        return list;
    }

    /// <summary>
    /// Returns true for values that the serializer would convert without an error, although their meaning gets lost: a
    /// fraction for an integer, or a <c>bool</c> for a number.
    /// </summary>
    private static bool IsWrongKind(JToken json, Type type)
    {
        if (json.Type == JTokenType.Boolean)
            return type != typeof(bool) && type != typeof(string);
        return json.Type == JTokenType.Float && IsIntegerType(type) && (double)json % 1 != 0;
    }

    /// <summary>
    /// Returns false for a number that isn't a value of the enum. Enums with flags accept all numbers. Returns true if
    /// the type isn't an enum.
    /// </summary>
    private static bool IsValidEnumValue(object? value, Type type)
    {
        if (value is null || !type.IsEnum)
            return true;
        return Enum.IsDefined(type, value) || type.IsDefined(typeof(FlagsAttribute), inherit: false);
    }

    private static bool IsIntegerType(Type type) => type.IsEnum || type == typeof(int) || type == typeof(long) || type == typeof(ulong);
}

/// <summary>
/// Makes the serializer reject settings that a class doesn't have. Classes without any settings accept everything,
/// because they are only base classes of those that have some.
/// </summary>
public sealed class StrictContractResolver : DefaultContractResolver
{
    protected override JsonObjectContract CreateObjectContract(Type objectType)
    {
        JsonObjectContract contract = base.CreateObjectContract(objectType);
        if (contract.Properties.Count > 0)
        {
            IEnumerable<string> known = contract.Properties.Select(property => Setting.ToCamelCase(property.PropertyName!));
            // The serializer calls this setter for each name that isn't a property of the class.
            contract.ExtensionDataSetter = (_, name, _) =>
                throw new JsonSerializationException($"unknown setting{Advice.SuggestClosest(name, known)}");
        }
        return contract;
    }
}
