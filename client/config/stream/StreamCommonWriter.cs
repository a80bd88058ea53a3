using System.Text;
using Stream;

namespace Kestrun;

/// <summary>
/// Lays out a binary table: name the columns, add the records, take the bytes. The file holds the header, the columns,
/// the rows and then the index.
/// </summary>
/// <param name="isArray">Whether a key holds a list of rows instead of a single one.</param>
public sealed class StreamCommonWriter(bool isArray = false)
{
    private const int INITIAL_CAPACITY = 100;

    private readonly StreamCfgWriter mBuffer = new(INITIAL_CAPACITY);
    private readonly bool mIsArray = isArray;
    private readonly OrderedDictionary<string, StreamType> mTypeList = [];
    private readonly OrderedDictionary<string, IndexData> mIndexList = [];

    /// <summary>Adds a column. All of them must stand before the first record.</summary>
    public void AddColumn(string name, StreamType type)
    {
        if (mIndexList.Count > 0)
            throw new InvalidOperationException($"column '{name}' comes after the first record");
        if (!Enum.IsDefined(type))
            throw new ArgumentException($"column '{name}' has the unknown type {type}");
        if (mTypeList.Count == byte.MaxValue)
            throw new ArgumentException($"column '{name}' is one too many: a table has at most {byte.MaxValue}");
        if (!mTypeList.TryAdd(name, type))
            throw new ArgumentException($"the column '{name}' stands twice");

        if (mBuffer.Postion == 0)
            mBuffer.PositionAdd(StreamPos.TypeIndexPos);
        mBuffer.Write((byte)type);
        WriteName(name);
    }

    /// <summary>Adds a record: one row, or any number of them in an array table, each a value for every column.</summary>
    public void AddRecord(string key, params IReadOnlyList<IReadOnlyList<object?>> rows)
    {
        if (!mIsArray && rows.Count != 1)
            throw new ArgumentException($"record '{key}' has {rows.Count} rows; a plain table takes one");

        int keyLength = Encoding.UTF8.GetByteCount(key);
        if (keyLength is 0 or > byte.MaxValue)
            throw new ArgumentException($"the key '{key}' has {keyLength} bytes; it may have 1 to {byte.MaxValue}");
        if (!mIndexList.TryAdd(key, new IndexData(Start(), mIsArray ? rows.Count : 0, (byte)keyLength, key)))
            throw new ArgumentException($"the key '{key}' stands twice");

        foreach (var row in rows)
            WriteRow(key, row);
    }

    /// <summary>The finished table.</summary>
    public byte[] ToArray()
    {
        int indexPos = Start();
        foreach (var entry in mIndexList.Values)
        {
            mBuffer.Write(entry.Position);
            if (mIsArray)
                mBuffer.Write(entry.SubLength);
            WriteName(entry.Key);
        }

        mBuffer.WriteArray(mIsArray);
        mBuffer.WriteIndexNum(mIndexList.Count);
        mBuffer.WriteIndexPos(indexPos);
        mBuffer.WriteTypeNum((byte)mTypeList.Count);
        return mBuffer.Buffer[..mBuffer.Postion];
    }

    /// <summary>The next free position, behind the header at least.</summary>
    private int Start()
    {
        if (mBuffer.Postion == 0)
            mBuffer.PositionAdd(StreamPos.TypeIndexPos);
        return mBuffer.Postion;
    }

    private void WriteName(string name)
    {
        int length = Encoding.UTF8.GetByteCount(name);
        if (length > byte.MaxValue)
            throw new ArgumentException($"the name '{name}' is longer than {byte.MaxValue} bytes");
        mBuffer.Write((byte)length);
        mBuffer.Write(name);
    }

    private void WriteRow(string key, IReadOnlyList<object?> values)
    {
        if (values.Count != mTypeList.Count)
            throw new ArgumentException($"record '{key}' has {values.Count} values for {mTypeList.Count} columns");

        for (int i = 0; i < values.Count; i++)
            WriteValue(key, mTypeList.GetAt(i).Key, mTypeList.GetAt(i).Value, values[i]);
    }

    private void WriteValue(string key, string column, StreamType type, object? value)
    {
        switch (type, value)
        {
            case (StreamType.Int, int number): mBuffer.Write(number); break;
            case (StreamType.Long, long number): mBuffer.Write(number); break;
            case (StreamType.Float, float number): mBuffer.Write(number); break;
            case (StreamType.Double, double number): mBuffer.Write(number); break;
            case (StreamType.Bool, bool flag): mBuffer.Write(flag); break;
            case (StreamType.String, string text):
                mBuffer.Write(Encoding.UTF8.GetByteCount(text));
                mBuffer.Write(text);
                break;
            default:
                throw new ArgumentException($"record '{key}': the value '{value}' is no {type}, as {column} needs");
        }
    }
}
