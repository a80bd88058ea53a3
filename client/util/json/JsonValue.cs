using System.Globalization;
using Newtonsoft.Json;

namespace Kestrun;

/// <summary>What a <see cref="JsonValue"/> holds. Integers that fit into 32 bits are read as such.</summary>
public enum JsonKind
{
    None,
    Object,
    Array,
    String,
    Int,
    Long,
    Float,
    Double,
    Boolean,
}

/// <summary>
/// A JSON document that can be edited in place. A new value is empty and becomes an object or an array with its first
/// member or element. A missing member reads as null.
/// </summary>
[JsonConverter(typeof(JsonValueConverter))]
public sealed class JsonValue
{
    private List<JsonValue?>? mElements;
    private OrderedDictionary<string, JsonValue?>? mMembers;
    private readonly object? mScalar;

    public JsonValue() { }

    private JsonValue(JsonKind kind, object scalar)
    {
        Kind = kind;
        mScalar = scalar;
    }

    public JsonKind Kind { get; private set; }
    public bool IsObject => Kind == JsonKind.Object;
    public bool IsArray => Kind == JsonKind.Array;

    /// <summary>The number of members or elements.</summary>
    public int Count => mScalar == null ? mMembers?.Count ?? mElements?.Count ?? 0 : throw Unfit("a list");

    public IEnumerable<KeyValuePair<string, JsonValue?>> Members => AsObject();

    /// <summary>A member of an object, null when it is missing.</summary>
    public JsonValue? this[string name]
    {
        get => AsObject().GetValueOrDefault(name);
        set => AsObject()[name] = value;
    }

    /// <summary>An element of an array, or an object's member by its place.</summary>
    public JsonValue? this[int index] => IsObject ? mMembers!.GetAt(index).Value : AsArray()[index];

    public static implicit operator JsonValue(int value) => new(JsonKind.Int, value);
    public static implicit operator JsonValue(long value) => new(JsonKind.Long, value);
    public static implicit operator JsonValue(float value) => new(JsonKind.Float, value);
    public static implicit operator JsonValue(double value) => new(JsonKind.Double, value);
    public static implicit operator JsonValue(bool value) => new(JsonKind.Boolean, value);
    public static implicit operator JsonValue?(string? value) => value == null ? null : new(JsonKind.String, value);

    /// <summary>Reads a document; a text that isn't JSON is an error.</summary>
    public static JsonValue? Parse(string text) => JsonConvert.DeserializeObject<JsonValue>(text);

    public static JsonValue NewObject() => new() { Kind = JsonKind.Object, mMembers = [] };

    public static JsonValue NewArray() => new() { Kind = JsonKind.Array, mElements = [] };

    public bool Has(string name) => IsObject && mMembers!.ContainsKey(name);

    public bool Remove(string name) => AsObject().Remove(name);

    public void Add(JsonValue? element) => AsArray().Add(element);

    public int ToInt() => Convert.ToInt32(AsScalar(), CultureInfo.InvariantCulture);

    public double ToDouble() => Convert.ToDouble(AsScalar(), CultureInfo.InvariantCulture);

    public bool ToBool() => Kind == JsonKind.Boolean ? (bool)mScalar! : throw Unfit("a boolean");

    /// <summary>The text of a scalar, or the compact JSON text of an object or array.</summary>
    public override string ToString() =>
        mScalar == null ? ToJson() : Convert.ToString(mScalar, CultureInfo.InvariantCulture)!;

    /// <summary>The document as text without blanks.</summary>
    public string ToJson() => JsonConvert.SerializeObject(this);

    internal void WriteTo(JsonWriter writer)
    {
        switch (Kind)
        {
            case JsonKind.Object:
                writer.WriteStartObject();
                foreach ((string name, JsonValue? member) in mMembers!)
                {
                    writer.WritePropertyName(name);
                    Write(writer, member);
                }
                writer.WriteEndObject();
                break;
            case JsonKind.Array:
                writer.WriteStartArray();
                foreach (JsonValue? element in mElements!)
                    Write(writer, element);
                writer.WriteEndArray();
                break;
            default:
                writer.WriteValue(mScalar);
                break;
        }
    }

    private static void Write(JsonWriter writer, JsonValue? value)
    {
        if (value == null)
            writer.WriteNull();
        else
            value.WriteTo(writer);
    }

    private OrderedDictionary<string, JsonValue?> AsObject()
    {
        if (Kind == JsonKind.None)
        {
            Kind = JsonKind.Object;
            mMembers = [];
        }
        return mMembers ?? throw Unfit("an object");
    }

    private List<JsonValue?> AsArray()
    {
        if (Kind == JsonKind.None)
        {
            Kind = JsonKind.Array;
            mElements = [];
        }
        return mElements ?? throw Unfit("an array");
    }

    private object AsScalar() => mScalar ?? throw Unfit("a plain value");

    private InvalidOperationException Unfit(string wanted) =>
        new($"The JSON value is not {wanted} but of the kind {Kind}.");
}
