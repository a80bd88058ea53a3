using System.Numerics;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Reads values of a certain type from JSON. If a member has another type, most methods log an error and then still try
/// to convert the member. They throw an exception if that is impossible. Conversions to floats and vectors return 0
/// instead.
/// </summary>
public static partial class JsonHelper
{
    // The messages are given. Each says which type the value must have.
    private const string NOT_AN_OBJECT = "JsonHelper {0} 传的jsonData只能是个字典";
    private const string NOT_AN_ARRAY = "JsonHelper GetArray 对应的key值不是array类型";
    private const string NOT_A_FLOAT = "JsonHelper GetFloat 参数jsonData必须是int或者double类型";
    private const string NOT_A_VECTOR = "JsonHelper:ConvertToVector3 failure";

    public static bool ContainsKey(JsonValue? jsonData, string key) => jsonData != null && jsonData.Has(key);

    public static int GetInt(JsonValue jsonData, string key)
    {
        JsonValue? member = GetMember(jsonData, key, operation: nameof(GetInt));
        if (member == null)
            return 0;
        if (member.Kind != JsonKind.Int)
            LogHelper.Error("JsonHelper GetInt 对应的key值不是int类型");
        return member.ToInt();
    }

    /// <summary>
    /// Returns a member as a float, or -1 if the object doesn't have the member. Some rules for tables distinguish a
    /// missing number from a number that is set to 0.
    /// </summary>
    public static float GetFloat(JsonValue? jsonData, string key) =>
        ContainsKey(jsonData, key) ? ConvertToFloat(jsonData![key]) : -1;

    public static double GetDouble(JsonValue jsonData, string key)
    {
        JsonValue? member = GetMember(jsonData, key, operation: nameof(GetDouble));
        if (member == null)
            return 0;
        if (member.Kind != JsonKind.Double)
            LogHelper.Error("JsonHelper GetDouble 对应的key值不是double类型");
        return member.ToDouble();
    }

    public static bool GetBool(JsonValue jsonData, string key)
    {
        JsonValue? member = GetMember(jsonData, key, operation: nameof(GetBool));
        if (member == null)
            return false;
        if (member.Kind != JsonKind.Boolean)
            LogHelper.Error("JsonHelper GetBool 对应的key值不是boolean类型");
        return member.ToBool();
    }

    [Given]
    public static string? GetString(JsonValue? jsonData, string key)
    {
        JsonValue? member = ContainsKey(jsonData, key) ? jsonData![key] : null;
        if (member == null)
            return null;
        if (member.Kind != JsonKind.String)
            LogHelper.Error("JsonHelper GetString 对应的key值不是string类型");
        return member.ToString();
    }

    /// <summary>
    /// Returns a member that should be an object. If it has another type, an error is logged and the member is still
    /// returned.
    /// </summary>
    [Given]
    public static JsonValue? GetObject(JsonValue? jsonData, string? key)
    {
        if (key == null || !ContainsKey(jsonData, key))
            return null;
        JsonValue? member = jsonData![key];
        if (member is not { IsObject: true })
            LogHelper.Error("JsonHelper GetObject 对应的key值不是object类型");
        return member;
    }

    /// <summary>
    /// Returns a member that should be an array. If it has another type, an error is logged and the member is still
    /// returned.
    /// </summary>
    public static JsonValue? GetArray(JsonValue jsonData, string key)
    {
        JsonValue? member = GetMember(jsonData, key, operation: nameof(GetArray));
        if (member is { IsArray: false })
            LogHelper.Error(NOT_AN_ARRAY);
        return member;
    }

    [Given]
    public static Vector3 GetVector3(JsonValue jsonData, string key)
    {
        JsonValue? member = GetArray(jsonData, key);
        return member == null ? Vector3.Zero : ConvertToVector3(member);
    }

    /// <summary>
    /// Converts a value to a float. An integer that doesn't fit into 32 bits is an error in the table: it is logged,
    /// and the result is 0.
    /// </summary>
    public static float ConvertToFloat(JsonValue? jsonData)
    {
        if (jsonData == null)
            return 0;
        if (jsonData.Kind is JsonKind.Int or JsonKind.Double)
            return (float)jsonData.ToDouble();
        LogHelper.Error(NOT_A_FLOAT);
        return 0;
    }

    public static float ConvertToFloat(JToken? token)
    {
        if (token == null)
            return 0;
        if (token.Type is JTokenType.Integer or JTokenType.Float)
            return (float)token;
        LogHelper.Error(NOT_A_FLOAT);
        return 0;
    }

    /// <summary>Converts an array [x, y, z] or an object with the members x, y and z.</summary>
    public static Vector3 ConvertToVector3(JsonValue jsonData)
    {
        if (jsonData.IsArray && jsonData.Count > 2)
            return new(ConvertToFloat(jsonData[0]), ConvertToFloat(jsonData[1]), ConvertToFloat(jsonData[2]));
        if (jsonData.IsObject)
            return new(ConvertToFloat(jsonData["x"]), ConvertToFloat(jsonData["y"]), ConvertToFloat(jsonData["z"]));
        LogHelper.Error(NOT_A_VECTOR);
        return Vector3.Zero;
    }

    /// <inheritdoc cref="ConvertToVector3(JsonValue)"/>
    public static Vector3 ConvertToVector3(JToken token)
    {
        if (token is JArray { Count: > 2 } array)
            return new(ConvertToFloat(array[0]), ConvertToFloat(array[1]), ConvertToFloat(array[2]));
        if (token is JObject members)
            return new(ConvertToFloat(members["x"]), ConvertToFloat(members["y"]), ConvertToFloat(members["z"]));
        LogHelper.Error(NOT_A_VECTOR);
        return Vector3.Zero;
    }

    // For a value that isn't an array, these four methods return null. Only the last one also logs an error.

    public static bool[]? GetBoolArray(JsonValue? jsonData) =>
        jsonData is { IsArray: true } ? ReadElements(jsonData, element => element!.ToBool()) : null;

    public static bool[]? GetBoolArray(JsonValue jsonData, string key) =>
        GetBoolArray(GetMember(jsonData, key, operation: nameof(GetArray)));

    public static int[]? GetIntArray(JsonValue? jsonData) =>
        jsonData is { IsArray: true } ? ReadElements(jsonData, element => element!.ToInt()) : null;

    public static int[]? GetIntArray(JsonValue jsonData, string key) => GetIntArray(GetArray(jsonData, key));

    // The methods for floats and texts log an error for a value that isn't an array, and still read its elements.

    public static float[] GetFloatArray(JsonValue jsonData)
    {
        if (!jsonData.IsArray)
            LogHelper.Error(NOT_AN_ARRAY);
        return ReadElements(jsonData, ConvertToFloat);
    }

    public static float[]? GetFloatArray(JsonValue jsonData, string key)
    {
        JsonValue? member = GetMember(jsonData, key, operation: nameof(GetArray));
        return member == null ? null : GetFloatArray(member);
    }

    public static string?[] ConvertStringArray(JsonValue jsonData)
    {
        if (!jsonData.IsArray)
            LogHelper.Error(NOT_AN_ARRAY);
        return ReadElements(jsonData, element => element?.ToString());
    }

    public static string?[]? ConvertStringArray(JsonValue jsonData, string key)
    {
        JsonValue? member = GetMember(jsonData, key, operation: nameof(GetArray));
        return member == null ? null : ConvertStringArray(member);
    }

    /// <summary>Creates an object of any type from its JSON text.</summary>
    [Given] public static T? ToObject<T>(string text) => JsonConvert.DeserializeObject<T>(text);

    /// <summary>Returns the JSON text of any object, either on several lines or on one.</summary>
    [Given] public static string PrettyPrintJson(object? obj, bool pretty = true) =>
        JsonConvert.SerializeObject(obj, pretty ? Formatting.Indented : Formatting.None);

    /// <summary>Returns a member, or null if there is none. Logs an error if the value isn't an object.</summary>
    /// <param name="operation">The name of the calling method, for the error message.</param>
    private static JsonValue? GetMember(JsonValue jsonData, string key, string operation)
    {
        if (jsonData.IsObject)
            return jsonData[key];
        LogHelper.Error(string.Format(NOT_AN_OBJECT, operation));
        return null;
    }

    private static T[] ReadElements<T>(JsonValue jsonData, Func<JsonValue?, T> read)
    {
        var result = new T[jsonData.Count];
        for (int i = 0; i < result.Length; i++)
            result[i] = read(jsonData[i]);
        return result;
    }
}
