using System.Globalization;
using Newtonsoft.Json;

namespace Kestrun;

/// <summary>
/// Fills records from decoded rows, and parses lists that are stored as text. Lists have a simple format: every comma
/// separates two elements, there are no escape characters, and a text with fewer than three characters means no list.
/// </summary>
public static class StreamCfgTool
{
    private const int MIN_LIST_LENGTH = 3;

    public enum StreamCfgType
    {
        IntArray = 1,
        FloatArray = 2,
        StringArray = 3,
        BoolArray = 4,
    }

    /// <summary>
    /// Sets each public field for which the row has a column of the same name. All other fields keep their values.
    /// </summary>
    public static void ParseConfig<T>(T record, IReadOnlyDictionary<string, object?>? row) where T : class
    {
        if (row is null)
            return;

        foreach (var field in RecordField.GetFields(record.GetType()))
        {
            if (row.TryGetValue(field.Name, out var value) && value is not null)
                field.SetValue(record, value);
        }
    }

    public static void ParseConfig<T>(T record, object? row) where T : class =>
        ParseConfig(record, row as IReadOnlyDictionary<string, object?>);

    public static T ParseStream<T>(IReadOnlyDictionary<string, object?>? row) where T : class, new()
    {
        var record = new T();
        ParseConfig(record, row);
        return record;
    }

    public static T ParseStream<T>(object? row) where T : class, new() =>
        ParseStream<T>(row as IReadOnlyDictionary<string, object?>);

    public static T? ParseStream<T>(string json) => JsonConvert.DeserializeObject<T>(json);

    public static T[]? ParseStruct<T>(string json) => JsonConvert.DeserializeObject<T[]>(json);

    public static int[]? GetIntArray(string text) =>
        ParseNumbers(text, static piece => int.Parse(piece, NumberStyles.Integer, CultureInfo.InvariantCulture));

    public static float[]? GetFloatArray(string text) =>
        ParseNumbers(text, static piece => float.Parse(piece, NumberStyles.Float, CultureInfo.InvariantCulture));

    /// <summary>Parses a list of flags. Tables store flags as 0 and 1, and this method returns these numbers.</summary>
    public static int[]? GetBoolArray(string text) => GetIntArray(text);

    /// <summary>Parses a list such as ["a","b"]. The text between the quotes is used as it is.</summary>
    public static string[]? GetStringArray(string text)
    {
        if (text.Length < MIN_LIST_LENGTH)
            return null;

        var elements = text[1..^1].Split(',');
        for (int i = 0; i < elements.Length; i++)
        {
            if (elements[i].Length < 2)
                throw new FormatException("each text in a list must be in double quotes");
            elements[i] = elements[i][1..^1];
        }

        return elements;
    }

    [Given] public static float[][]? GetFloatArrays(string text) =>
        text.Length < MIN_LIST_LENGTH ? null : ParseStruct<float[]>(text);

    [Given]
    public static object? GetArrayValue(string text, StreamCfgType type) => type switch
    {
        StreamCfgType.IntArray => GetIntArray(text),
        StreamCfgType.FloatArray => GetFloatArray(text),
        StreamCfgType.StringArray => GetStringArray(text),
        StreamCfgType.BoolArray => GetBoolArray(text),
        _ => null,
    };

    private delegate T NumberParser<T>(ReadOnlySpan<char> piece);

    private static T[]? ParseNumbers<T>(string text, NumberParser<T> parse)
    {
        if (text.Length < MIN_LIST_LENGTH)
            return null;

        var list = text.AsSpan(1, text.Length - 2);
        var numbers = new T[list.Count(',') + 1];
        int i = 0;
        foreach (var piece in list.Split(','))
            numbers[i++] = parse(list[piece]);
        return numbers;
    }
}
