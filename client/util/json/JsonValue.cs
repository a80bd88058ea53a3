using System.Globalization;
using Newtonsoft.Json;

namespace Kestrun;

/// <summary>
/// The type of a <see cref="JsonValue"/>. An integer that fits into 32 bits is always read as <see cref="Int"/>.
/// </summary>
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
/// A JSON document that can be changed. A new value is empty, and becomes an object or an array when it gets its first
/// member or element. A missing member is returned as null.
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
    public int Count
    {
        get
        {
            if (mScalar != null)
                throw CreateKindError("a list");
            if (mMembers != null)
                return mMembers.Count;
            return mElements?.Count ?? 0;
        }
    }

    public IEnumerable<KeyValuePair<string, JsonValue?>> Members => GetOrCreateMembers();

    /// <summary>A member of an object, or null if there is no member with this name.</summary>
    public JsonValue? this[string name]
    {
        get => GetOrCreateMembers().GetValueOrDefault(name);
        set => GetOrCreateMembers()[name] = value;
    }

    /// <summary>An element of an array, or a member of an object by its position.</summary>
    public JsonValue? this[int index] => IsObject ? mMembers!.GetAt(index).Value : GetOrCreateElements()[index];

    public static implicit operator JsonValue(int value) => new(JsonKind.Int, value);
    public static implicit operator JsonValue(long value) => new(JsonKind.Long, value);
    public static implicit operator JsonValue(float value) => new(JsonKind.Float, value);
    public static implicit operator JsonValue(double value) => new(JsonKind.Double, value);
    public static implicit operator JsonValue(bool value) => new(JsonKind.Boolean, value);
    public static implicit operator JsonValue?(string? value) => value == null ? null : new(JsonKind.String, value);

    /// <summary>Parses a document. Throws an exception if the text isn't valid JSON.</summary>
    public static JsonValue? Parse(string text) => JsonConvert.DeserializeObject<JsonValue>(text);

    public static JsonValue CreateObject() => new() { Kind = JsonKind.Object, mMembers = [] };

    public static JsonValue CreateArray() => new() { Kind = JsonKind.Array, mElements = [] };

    public bool Has(string name) => IsObject && mMembers!.ContainsKey(name);

    public bool Remove(string name) => GetOrCreateMembers().Remove(name);

    public void Add(JsonValue? element) => GetOrCreateElements().Add(element);

    public int ToInt() => Convert.ToInt32(AsScalar(), CultureInfo.InvariantCulture);

    public double ToDouble() => Convert.ToDouble(AsScalar(), CultureInfo.InvariantCulture);

    public bool ToBool() => Kind == JsonKind.Boolean ? (bool)mScalar! : throw CreateKindError("a boolean");

    /// <summary>Returns the text of a plain value, or the JSON text of an object or an array.</summary>
    public override string ToString() =>
        mScalar == null ? ToJson() : Convert.ToString(mScalar, CultureInfo.InvariantCulture)!;

    /// <summary>Returns the document as JSON text without blanks.</summary>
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

    private OrderedDictionary<string, JsonValue?> GetOrCreateMembers()
    {
        if (Kind == JsonKind.None)
        {
            Kind = JsonKind.Object;
            mMembers = [];
        }
        return mMembers ?? throw CreateKindError("an object");
    }

    private List<JsonValue?> GetOrCreateElements()
    {
        if (Kind == JsonKind.None)
        {
            Kind = JsonKind.Array;
            mElements = [];
        }
        return mElements ?? throw CreateKindError("an array");
    }

    private object AsScalar() => mScalar ?? throw CreateKindError("a plain value");

    private InvalidOperationException CreateKindError(string wanted) =>
        new($"The JSON value is not {wanted} but of the kind {Kind}.");
}
