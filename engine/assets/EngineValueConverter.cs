using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Reads the engine's own types from JSON: vectors and rectangles from lists of numbers, ranges from one or two
/// numbers, rotations from three angles or the four parts of a quaternion, colours from "RRGGBB", "RRGGBBAA" or lists,
/// layer masks from lists of names, and objects from their names.
/// </summary>
internal sealed class EngineValueConverter(Func<string, Type, EngineObject?> find) : JsonConverter
{
    /// <summary>
    /// The types that are created from a list of numbers, with the smallest and the largest length of this list.
    /// </summary>
    private static readonly Dictionary<Type, (int MinCount, int MaxCount, Func<float[], object> Create)> mNumberTypes = new()
    {
        [typeof(FloatRange)] = (1, 2, v => new FloatRange(v[0], v[^1])),
        [typeof(Vector2)] = (2, 2, v => new Vector2(v[0], v[1])),
        [typeof(Vector3)] = (3, 3, v => new Vector3(v[0], v[1], v[2])),
        [typeof(Vector4)] = (4, 4, v => new Vector4(v[0], v[1], v[2], v[3])),
        [typeof(Rect)] = (4, 4, v => new Rect(v[0], v[1], v[2], v[3])),
        [typeof(Quaternion)] =
            (3, 4, v => v.Length == 3 ? Angles.ToRotation(new(v[0], v[1], v[2])) : new(v[0], v[1], v[2], v[3])),
        [typeof(Color)] = (3, 4, v => new Color(v[0], v[1], v[2], v.Length == 3 ? 1 : v[3])),
        [typeof(Color32)] =
            (3, 4, v => new Color32((byte)v[0], (byte)v[1], (byte)v[2], v.Length == 3 ? byte.MaxValue : (byte)v[3])),
    };

    public override bool CanWrite => false;

    public override bool CanConvert(Type type) =>
        mNumberTypes.ContainsKey(type) || type == typeof(int) || type.IsAssignableTo(typeof(EngineObject));

    public override object? ReadJson(JsonReader reader, Type type, object? existing, JsonSerializer serializer)
    {
        JToken json = StrictValueConverter.ReadToken(reader);
        // A number can be a set of layers, which files write as a list of names.
        if (type == typeof(int))
            return json is JArray names ? ReadLayerMask(names) : StrictValueConverter.ReadValue(json, type);
        if (type.IsAssignableTo(typeof(EngineObject)))
            return ReadObject(json, type);
        if (json is JValue { Value: string text } && Color.TryParse(text, out Color color))
        {
            if (type == typeof(Color))
                return color;
            if (type == typeof(Color32))
                return (Color32)color;
        }
        return ReadNumbers(json, type);
    }

    public override void WriteJson(JsonWriter writer, object? value, JsonSerializer serializer) =>
        throw new NotSupportedException();

    private static object ReadNumbers(JToken json, Type type)
    {
        JArray list = json as JArray ?? [];
        // A range can also be a single number.
        if (type == typeof(FloatRange) && json is JValue)
            list = new JArray(json);

        (int minCount, int maxCount, Func<float[], object> create) = mNumberTypes[type];
        bool hasValidLength = list.Count >= minCount && list.Count <= maxCount;
        if (!hasValidLength || !list.All(item => item.Type is JTokenType.Integer or JTokenType.Float))
            throw StrictValueConverter.CreateError(json, type);
        return create([.. list.Select(number => (float)number)]);
    }

    private EngineObject? ReadObject(JToken json, Type type)
    {
        if (json.Type == JTokenType.Null)
            return null;
        if (json is not JValue { Value: string name })
            throw StrictValueConverter.CreateError(json, type);
        return name == "" ? null : find(name, type);
    }

    private static int ReadLayerMask(JArray names)
    {
        int mask = 0;
        foreach (string? name in names.Values<string>())
        {
            int layer = Layers.IndexOf(name ?? "");
            if (layer < 0)
                throw new JsonSerializationException(Layers.DescribeMissing(name));
            mask |= 1 << layer;
        }
        return mask;
    }
}
