using System.Globalization;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A flat table of named settings with typed getters. A missing key is no error: the getter returns its default value.
/// </summary>
public class KeyValueConfig
{
    /// <summary>The key under which a settings file holds a comment. It isn't a setting.</summary>
    public static readonly string COMMENT_KEY = "--";

    private readonly Dictionary<string, object> mKeyValues = [];
    private readonly string mPath = "";

    public KeyValueConfig()
    {
    }

    /// <param name="path">The path of a text resource that holds one JSON object.</param>
    public KeyValueConfig(string path)
    {
        mPath = path;
        Parse();
    }

    public bool IsEmpty => mKeyValues.Count == 0;

    public virtual void Parse()
    {
        if (mPath != "")
            AddMembers(JsonHelper.ParseJsonFileEx(mPath, bNeedCache: false)!);
    }

    /// <summary>Adds the members of a JSON object. A key that the table already has keeps its old value.</summary>
    public void Merge(JToken data) => AddMembers((JObject)data);

    public void AddKeyValue(string key, JToken? value)
    {
        if (value is JObject)
            LogHelper.Error("json not support object");
        else if (ToValue(value) is { } stored)
            mKeyValues.TryAdd(key, stored);
    }

    public void SetValue(string key, string value) => mKeyValues[key] = value;

    public object? GetObj(string key) => mKeyValues.GetValueOrDefault(key);

    public string GetValue(string key) => Convert.ToString(GetObj(key), CultureInfo.InvariantCulture) ?? "";

    public int GetInt(string key, int defaultValue)
    {
        string text = GetValue(key);
        return text == "" ? defaultValue : int.Parse(text, CultureInfo.InvariantCulture);
    }

    public float GetFloat(string key) => Convert.ToSingle(GetObj(key), CultureInfo.InvariantCulture);

    public bool GetBool(string key) => Convert.ToBoolean(GetObj(key), CultureInfo.InvariantCulture);

    [Given] public string[] GetValues(string key) => GetArray(key, Convert.ToString)!;

    public int[] GetInts(string key) => GetArray(key, Convert.ToInt32);

    [Given] public float[] GetFloats(string key) => GetArray(key, Convert.ToSingle);

    [Given] public bool[] GetBools(string key) => GetArray(key, Convert.ToBoolean);

    private T[] GetArray<T>(string key, Func<object, IFormatProvider, T> convert) =>
        GetObj(key) is List<object> list ? [.. list.Select(e => convert(e, CultureInfo.InvariantCulture))] : [];

    private void AddMembers(IEnumerable<KeyValuePair<string, JToken?>> members)
    {
        foreach (var (key, value) in members)
        {
            if (key != COMMENT_KEY)
                AddKeyValue(key, value);
        }
    }

    private static object? ToValue(JToken? value) => value?.Type switch
    {
        JTokenType.Integer => (long)value,
        JTokenType.Float => (double)value,
        JTokenType.String => (string)value!,
        JTokenType.Boolean => (bool)value,
        JTokenType.Array => ToList((JArray)value),
        _ => null,
    };

    /// <summary>
    /// Converts a JSON array. Elements that don't have the type of the first one are left out; integers and floats may
    /// be mixed.
    /// </summary>
    private static List<object> ToList(JArray array)
    {
        var list = new List<object>(array.Count);
        foreach (var element in array)
        {
            if (GetElementType(element) != GetElementType(array[0]))
                LogHelper.Error("array must same type");
            else if (ToValue(element) is { } value)
                list.Add(value);
            else
                LogHelper.Error("base type element in array is invalid");
        }

        return list;

        // Integers count as floats, because a list may have both.
        static JTokenType GetElementType(JToken element) =>
            element.Type == JTokenType.Integer ? JTokenType.Float : element.Type;
    }
}
