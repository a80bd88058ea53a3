using System.Text;
using Stream;

namespace Kestrun;

/// <summary>
/// Creates a binary table. First add the columns, then add the records, and then call <see cref="ToArray"/>. The file
/// consists of a header, the columns, the rows and the index.
/// </summary>
/// <param name="isArray">True if a key holds a list of rows instead of a single row.</param>
public sealed class StreamCommonWriter(bool isArray = false)
{
    private const int INITIAL_CAPACITY = 100;

    private readonly StreamCfgWriter mBuffer = new(INITIAL_CAPACITY);
    private readonly bool mIsArray = isArray;
    private readonly OrderedDictionary<string, StreamType> mTypeList = [];
    private readonly OrderedDictionary<string, IndexData> mIndexList = [];

    /// <summary>Adds a column. All columns must be added before the first record.</summary>
    public void AddColumn(string name, StreamType type)
    {
        if (mIndexList.Count > 0)
            throw new InvalidOperationException($"the column '{name}' must be added before the first record");
        if (!Enum.IsDefined(type))
            throw new ArgumentException($"the column '{name}' has the unknown type {type}");
        if (mTypeList.Count == byte.MaxValue)
            throw new ArgumentException($"the column '{name}' can't be added, because a table has at most {byte.MaxValue} columns");
        if (!mTypeList.TryAdd(name, type))
            throw new ArgumentException($"the column '{name}' occurs twice");

        SkipHeader();
        mBuffer.Write((byte)type);
        WriteName(name);
    }

    /// <summary>
    /// Adds a record. It has one row, or any number of rows in an array table. Each row has a value for every column.
    /// </summary>
    public void AddRecord(string key, params IReadOnlyList<IReadOnlyList<object?>> rows)
    {
        if (!mIsArray && rows.Count != 1)
            throw new ArgumentException($"record '{key}' has {rows.Count} rows, but must have one");

        int keyLength = Encoding.UTF8.GetByteCount(key);
        if (keyLength is 0 or > byte.MaxValue)
            throw new ArgumentException($"the key '{key}' has {keyLength} bytes, but must have 1 to {byte.MaxValue}");

        SkipHeader();
        int rowCount = mIsArray ? rows.Count : 0;
        if (!mIndexList.TryAdd(key, new IndexData(mBuffer.Postion, rowCount, (byte)keyLength, key)))
            throw new ArgumentException($"the key '{key}' occurs twice");

        foreach (var row in rows)
            WriteRow(key, row);
    }

    /// <summary>Returns the finished table.</summary>
    public byte[] ToArray()
    {
        // A table without columns and records needs room for the header, too.
        SkipHeader();
        int indexPos = mBuffer.Postion;
        foreach (var entry in mIndexList.Values)
        {
            mBuffer.Write(entry.Position);
            if (mIsArray)
                mBuffer.Write(entry.SubLength);
            WriteName(entry.Key);
        }

        // Each of these calls writes one value to its fixed position in the header.
        mBuffer.WriteArray(mIsArray);
        mBuffer.WriteIndexNum(mIndexList.Count);
        mBuffer.WriteIndexPos(indexPos);
        mBuffer.WriteTypeNum((byte)mTypeList.Count);
        return mBuffer.Buffer[..mBuffer.Postion];
    }

    /// <summary>
    /// Leaves room for the header if nothing has been written yet. <see cref="ToArray"/> writes the header at the end.
    /// </summary>
    private void SkipHeader()
    {
        if (mBuffer.Postion == 0)
            mBuffer.PositionAdd(StreamPos.TypeIndexPos);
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
        {
            (string column, StreamType type) = mTypeList.GetAt(i);
            WriteValue(key, column, type, values[i]);
        }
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
                throw new ArgumentException($"record '{key}': the column {column} needs a value of the type {type}, not '{value}'");
        }
    }
}
