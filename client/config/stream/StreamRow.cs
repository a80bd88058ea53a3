using System.Collections;
using System.Diagnostics.CodeAnalysis;

namespace Stream;

/// <summary>
/// A decoded row: the value of each column by its name, in the order of the columns. Rows of a table share its column
/// list, so each one holds nothing but its values.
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
