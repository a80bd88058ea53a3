using System.Collections;
using System.Diagnostics.CodeAnalysis;

namespace Stream;

/// <summary>
/// A decoded row: the values of the columns by column name, in the order of the columns. All rows of a table share one
/// list of columns, so a row only stores its values.
/// </summary>
public sealed class StreamRow(OrderedDictionary<string, StreamType> columns, object?[] values)
    : IReadOnlyDictionary<string, object?>
{
    public int Count => values.Length;

    public IEnumerable<string> Keys => columns.Keys;

    public IEnumerable<object?> Values => values;

    public object? this[string column] =>
        TryGetValue(column, out var value) ? value : throw new KeyNotFoundException($"no column '{column}'");

    public bool ContainsKey(string column) => columns.ContainsKey(column);

    public bool TryGetValue(string column, [MaybeNullWhen(false)] out object? value)
    {
        int i = columns.IndexOf(column);
        value = i < 0 ? null : values[i];
        return i >= 0;
    }

    public IEnumerator<KeyValuePair<string, object?>> GetEnumerator()
    {
        for (int i = 0; i < values.Length; i++)
            yield return new(columns.GetAt(i).Key, values[i]);
    }

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
