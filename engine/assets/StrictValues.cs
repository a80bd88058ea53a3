using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Newtonsoft.Json.Serialization;

namespace Engine;

/// <summary>
/// Reads plain values and lists out of files that people write. The mapper alone would round, take a single value for a
/// list's fault, and speak of its own types.
/// </summary>
public sealed class StrictValues : JsonConverter
{
    public override bool CanWrite => false;

    public override bool CanConvert(Type type) =>
        type.IsEnum || type.IsPrimitive || type == typeof(string) || type.IsArray && type.GetArrayRank() == 1;

    public override object? ReadJson(JsonReader reader, Type type, object? existing, JsonSerializer serializer)
    {
        JToken json = Take(reader);
        if (type.IsArray && json is JArray list)
            return ReadList(list, type.GetElementType()!, serializer);
        return json.Type == JTokenType.Null && !type.IsValueType ? null : ReadOne(json, type);
    }

    public override void WriteJson(JsonWriter writer, object? value, JsonSerializer serializer) =>
        throw new NotSupportedException();

    /// <summary>What the reader stands at, which still knows its place in the file.</summary>
    internal static JToken Take(JsonReader reader)
    {
        if (reader is not JTokenReader { CurrentToken: { } json })
            return JToken.Load(reader);
        reader.Skip();
        return json;
    }

    internal static object? ReadOne(JToken json, Type type)
    {
        try
        {
            bool isOther = json.Type == JTokenType.Float && IsWhole(type) && (double)json % 1 != 0 ||
                json.Type == JTokenType.Boolean && type != typeof(bool) && type != typeof(string);
            if (json is JValue && !isOther && json.ToObject(type) is var value && IsKnown(value, type))
                return value;
        }
        catch (Exception error) when (JsonAsset.IsBadValue(error))
        {
            // Said below in words that help.
        }
        throw Refuse(json, type);
    }

    internal static JsonSerializationException Refuse(JToken json, Type type) =>
        new($"{json.ToString(Formatting.None)} isn't {Advice.FormOf(type)}", json.Path, ((IJsonLineInfo)json).LineNumber,
            0, null);

    private static Array ReadList(JArray json, Type type, JsonSerializer serializer)
    {
        var list = Array.CreateInstance(type, json.Count);
        for (int i = 0; i < json.Count; i++)
            list.SetValue(json[i].ToObject(type, serializer), i);
        return list;
    }

    /// <summary>A number may stand for none of an enum's names.</summary>
    private static bool IsKnown(object? value, Type type) =>
        value is null || !type.IsEnum || Enum.IsDefined(type, value) || type.IsDefined(typeof(FlagsAttribute), inherit: false);

    private static bool IsWhole(Type type) => type.IsEnum || type == typeof(int) || type == typeof(long) || type == typeof(ulong);
}

/// <summary>Refuses settings that a class doesn't have. One without any is the base of those that do.</summary>
public sealed class StrictNames : DefaultContractResolver
{
    protected override JsonObjectContract CreateObjectContract(Type objectType)
    {
        JsonObjectContract contract = base.CreateObjectContract(objectType);
        if (contract.Properties.Count > 0)
        {
            IEnumerable<string> known = contract.Properties.Select(own => Setting.Written(own.PropertyName!));
            contract.ExtensionDataSetter = (_, name, _) =>
                throw new JsonSerializationException($"there is no such setting{Advice.Meant(name, known)}");
        }
        return contract;
    }
}
