/*
 * ReadJson takes the whole token at the reader and then chooses a path by the requested type:
 * integers, engine objects, colour text, and at last the table of number lists. CanConvert decides
 * which types arrive there, so a type it accepts needs either a branch of its own or an entry in
 * the table. JSON of the wrong form ends in an exception instead of a default value.
 */
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Reads the engine's own kinds of values from JSON: vectors and rectangles as lists of numbers, ranges as one number or
/// two, rotations as three angles or four parts, colours as "RRGGBB(AA)" or as parts, layer masks as lists of names, and
/// objects by their names.
/// </summary>
internal sealed class EngineValues(Func<string, Type, EngineObject?> find) : JsonConverter
{
    /// <summary>
    /// Make runs only after the count was checked against Least and Most, so it can index without a
    /// test. A range of one number uses it for both ends, as v[0] and v[^1] are then the same: [5]
    /// gives 5 to 5.
    /// </summary>
    private static readonly Dictionary<Type, (int Least, int Most, Func<float[], object> Make)> mNumbers = new()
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
        mNumbers.ContainsKey(type) || type == typeof(int) || type.IsAssignableTo(typeof(EngineObject));

    public override object? ReadJson(JsonReader reader, Type type, object? existing, JsonSerializer serializer)
    {
        JToken json = StrictValues.Take(reader);
        if (type == typeof(int))
            return json is JArray names ? ReadMask(names) : StrictValues.ReadOne(json, type);
        if (type.IsAssignableTo(typeof(EngineObject)))
            return ReadObject(json, type);
        // Text that isn't a colour, or is meant for another type, goes on to the list check and is
        // refused there.
        if (json is JValue { Value: string text } && Color.TryParse(text, out Color color))
        {
            if (type == typeof(Color))
                return color;
            if (type == typeof(Color32))
                return (Color32)color;
        }
        (int least, int most, Func<float[], object> make) = mNumbers[type];
        // Anything else that isn't a list becomes an empty one, which is below every minimum
        // count.
        JArray list = type == typeof(FloatRange) && json is JValue ? new(json) : json as JArray ?? [];
        bool isFine = list.Count >= least && list.Count <= most &&
            list.All(number => number.Type is JTokenType.Integer or JTokenType.Float);
        return isFine ? make([.. list.Select(number => (float)number)]) : throw StrictValues.Refuse(json, type);
    }

    public override void WriteJson(JsonWriter writer, object? value, JsonSerializer serializer) =>
        throw new NotSupportedException();

    private EngineObject? ReadObject(JToken json, Type type)
    {
        if (json.Type == JTokenType.Null)
            return null;
        if (json is not JValue { Value: string name })
            throw StrictValues.Refuse(json, type);
        return name == "" ? null : find(name, type);
    }

    /// <summary>
    /// Layers 0 and 3 give 1 | 8 = 9; an empty list gives 0, and a repeated name changes nothing.
    /// </summary>
    private static int ReadMask(JArray names)
    {
        int mask = 0;
        foreach (string? name in names.Values<string>())
        {
            int layer = Layers.IndexOf(name ?? "");
            mask |= layer >= 0 ? 1 << layer : throw new JsonSerializationException(Layers.Missing(name));
        }
        return mask;
    }
}
