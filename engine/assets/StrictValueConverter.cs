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
        reader.Skip();
        return json;
    }

    internal static object? ReadValue(JToken json, Type type)
    {
        try
        {
            bool isWrongKind = json.Type == JTokenType.Float && IsIntegerType(type) && (double)json % 1 != 0 ||
                json.Type == JTokenType.Boolean && type != typeof(bool) && type != typeof(string);
            if (json is JValue && !isWrongKind && json.ToObject(type) is var value && IsValidEnumValue(value, type))
                return value;
        }
        catch (Exception error) when (JsonAsset.IsFileError(error))
        {
            // The exception below explains the mistake better than the one that was caught.
        }
        throw CreateError(json, type);
    }

    internal static JsonSerializationException CreateError(JToken json, Type type) =>
        new($"{json.ToString(Formatting.None)} isn't {Advice.DescribeValue(type)}", json.Path, ((IJsonLineInfo)json).LineNumber,
            0, null);

    private static Array ReadList(JArray json, Type type, JsonSerializer serializer)
    {
        var list = Array.CreateInstance(type, json.Count);
        for (int i = 0; i < json.Count; i++)
            list.SetValue(json[i].ToObject(type, serializer), i);
        return list;
    }

    /// <summary>
    /// Returns false for a number that isn't a value of the enum. Enums with flags accept all numbers.
    /// </summary>
    private static bool IsValidEnumValue(object? value, Type type) =>
        value is null || !type.IsEnum || Enum.IsDefined(type, value) || type.IsDefined(typeof(FlagsAttribute), inherit: false);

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
            IEnumerable<string> known = contract.Properties.Select(own => Setting.ToCamelCase(own.PropertyName!));
            contract.ExtensionDataSetter = (_, name, _) =>
                throw new JsonSerializationException($"there is no such setting{Advice.SuggestClosest(name, known)}");
        }
        return contract;
    }
}
