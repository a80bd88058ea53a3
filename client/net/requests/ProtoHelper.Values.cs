using System.Numerics;

namespace Kestrun;

/// <content>Converts the values of messages. Fractions are sent as whole hundredths.</content>
public static partial class ProtoHelper
{
    private const float HUNDREDTH = 0.01f;

    public static long ToSpObjFloat(float value) => (long)(value * 100);
    [Given] public static long ToSpObjDouble(double value) => (long)(value * 100);

    public static float ToFloat(SpObject value) => (value.IsLong() ? value.AsLong() : value.AsInt()) * HUNDREDTH;

    /// <summary>Converts a fraction. The result isn't more precise than that of <see cref="ToFloat"/>.</summary>
    [Given] public static double ToDouble(SpObject value) => ToFloat(value);

    public static SpObject Vector3ToSpObj(Vector3 value)
    {
        SpObject vector = GetObj();
        vector.Insert("x", ToSpObjFloat(value.X));
        vector.Insert("y", ToSpObjFloat(value.Y));
        vector.Insert("z", ToSpObjFloat(value.Z));
        return vector;
    }

    public static Vector3 ToVector3(SpObject rowData) => ToVector3(rowData, "x", "y", "z");

    /// <summary>Reads a vector from a record whose three values have the given names.</summary>
    public static Vector3 ToVector3(SpObject rowData, string x, string y, string z) =>
        new(ToFloat(rowData.GetRequired(x)), ToFloat(rowData.GetRequired(y)), ToFloat(rowData.GetRequired(z)));

    public static Vector3[] ToVector3Array(SpObject value) => ToArray(value.AsTable(), ToVector3) ?? [];

    public static int[]? ToIntArray(SpObject? value) => ToArray(value?.AsTable(), element => element.AsInt());
    public static long[]? ToLongArrays(SpObject? value) => ToArray(value?.AsTable(), element => element.AsLong());
    public static string?[]? ToStringArray(SpObject? value) => ToArray(value?.AsTable(), element => element.AsString());

    /// <summary>Returns the records of an array, without those that couldn't be decoded.</summary>
    public static IEnumerable<SpObject> ToRecords(SpObject? value)
    {
        if (value?.AsTable() is not { } records)
            yield break;
        foreach (var (_, record) in records)
        {
            if (record is null)
                LogHelper.Warning("a record of an array is damaged");
            else
                yield return record;
        }
    }

    [Given]
    public static List<KeyValuePair<string, int>>? ToKeyValuePairList(SpObject? value)
    {
        if (value?.AsTable() is not { } records)
            return null;
        var pairs = new List<KeyValuePair<string, int>>(records.Count);
        foreach (var (_, record) in records)
            pairs.Add(new(record!["key"]!.AsString()!, record["value"]!.AsInt()));
        return pairs;
    }

    /// <summary>Returns the members of a table with their names.</summary>
    public static List<KeyValuePair<string, object>>? ToKeyList(SpObject? value)
    {
        if (value?.AsTable() is not { } members)
            return null;
        var pairs = new List<KeyValuePair<string, object>>(members.Count);
        foreach (var (key, member) in members)
            AddPair(pairs, key, member, "ToKeyList");
        return pairs;
    }

    /// <summary>Returns pairs from records that have a "key" and a "value" each.</summary>
    [Given]
    public static List<KeyValuePair<string, object>>? ToKeyValuePairListEx(SpObject? value)
    {
        if (value?.AsTable() is not { } records)
            return null;
        var pairs = new List<KeyValuePair<string, object>>(records.Count);
        foreach (var (_, record) in records)
            AddPair(pairs, record!["key"]!.AsString()!, record["value"], "ToKeyValuePairObjList");
        return pairs;
    }

    /// <summary>
    /// Replaces the content of a dictionary with the members of a table. Without a table the content stays.
    /// </summary>
    public static void Convert2PropDic(SpTable? table, ref Dictionary<string, object?> map)
    {
        if (table is null)
            return;
        map.Clear();
        foreach (var (key, member) in table)
        {
            if (ToScalar(member) is { } value)
                map[key] = value;
            else
                LogHelper.Warning($"ToKeyList unmatch key:{key}");
        }
    }

    /// <param name="caller">The name that a warning about the member begins with.</param>
    private static void AddPair(List<KeyValuePair<string, object>> pairs, string key, SpObject? member, string caller)
    {
        if (member is null)
            LogHelper.Error($"key = {key} is null");
        else if (ToScalar(member) is { } value)
            pairs.Add(new(key, value));
        else
            LogHelper.Warning($"{caller} unmatch key:{key}");
    }

    private static object? ToScalar(SpObject? member) =>
        member is null || member.IsTable() ? null : member.Value;

    private static T[]? ToArray<T>(SpTable? elements, Func<SpObject, T> convert)
    {
        if (elements is null || elements.Count == 0)
            return null;
        var array = new T[elements.Count];
        int i = 0;
        foreach (var (_, element) in elements)
            array[i++] = convert(element!);
        return array;
    }
}
