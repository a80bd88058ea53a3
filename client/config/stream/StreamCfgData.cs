using Kestrun;
using Kestrun.Config;

namespace Stream;

/// <summary>
/// An open binary table. It can return records of the table's class, or the plain rows. Once any method has returned a
/// record or its rows, the record counts as decoded.
/// </summary>
public sealed partial class StreamCfgData : StreamCfgBase
{
    private readonly Type? mType;

    /// <summary>Opens a table without a record class, so that only plain rows can be read from it.</summary>
    public StreamCfgData(byte[] bytes) : base(bytes, cacheByte: true)
    {
    }

    /// <param name="className">The name of a class in the namespace Kestrun.Config.</param>
    public StreamCfgData(byte[] bytes, string className) : this(bytes, cacheByte: true, className)
    {
    }

    public StreamCfgData(byte[] bytes, bool cacheByte, string className) : base(bytes, cacheByte)
    {
        mType = KxConfig.FindClass(className);
        if (mType is null)
            LogHelper.Error("StreamCfgData.ParseProperty() can't find class " + className);
    }

    /// <summary>True once every record has been decoded. It is never true for a table without records.</summary>
    public bool IsCacheOver { get; private set; }

    public KxConfig? GetConfig(string key)
    {
        int entry = FindEntry(key);
        return entry < 0 ? null : ReadConfig(entry);
    }

    /// <summary>Returns a new record for every key, and closes the table.</summary>
    public Dictionary<string, KxConfig> GetAllConfig() => DecodeAndClose(Enumerable.Range(0, IndexList.Count));

    /// <summary>Returns the records that haven't been requested yet, and closes the table.</summary>
    public Dictionary<string, KxConfig> GetLeftConfig() => DecodeAndClose(GetUndecodedEntries());

    /// <summary>
    /// Returns the row of a key, or the list of its rows in an array table. Returns null if there is no such key.
    /// </summary>
    [Given]
    public object? GetObject(string key)
    {
        int entry = FindEntry(key);
        return entry < 0 ? null : ReadObject(entry);
    }

    /// <summary>
    /// Returns the same as <see cref="GetLeftObject"/>, so rows that were returned before are missing.
    /// </summary>
    [Given] public Dictionary<string, object> GetAllObject() => GetLeftObject();

    public Dictionary<string, object> GetLeftObject() =>
        GetUndecodedEntries().ToDictionary(IndexList.GetKeyText, ReadObject);

    private int FindEntry(string key) => string.IsNullOrEmpty(key) ? -1 : IndexList.Find(key);

    private Dictionary<string, KxConfig> DecodeAndClose(IEnumerable<int> entries)
    {
        var records = new Dictionary<string, KxConfig>(IndexList.Count);
        foreach (int entry in entries)
        {
            KxConfig? record = CreateConfig(entry);
            if (record is not null)
                records.Add(IndexList.GetKeyText(entry), record);
        }

        // Mark the records only now. If a damaged record has ended the loop above with an exception, GetLeftConfig can
        // still return the others.
        for (int entry = 0; entry < IndexList.Count; entry++)
            MarkDecoded(entry);
        Clear();
        return records;
    }

    private KxConfig? ReadConfig(int entry)
    {
        MarkDecoded(entry);
        return CreateConfig(entry);
    }

    private KxConfig? CreateConfig(int entry)
    {
        if (mType is null || Activator.CreateInstance(mType, nonPublic: true) is not KxConfig record)
            return null;

        try
        {
            record.StreamOnLoad(IsArray, ReadRows(entry));
            return record;
        }
        catch (Exception error)
        {
            // GetLeftConfig returns only records that aren't marked. Without the mark, it would always fail here.
            MarkDecoded(entry);
            throw new InvalidDataException($"{mType.Name} '{IndexList.GetKeyText(entry)}': {error.Message}", error);
        }
    }

    private object ReadObject(int entry)
    {
        MarkDecoded(entry);
        return ReadRows(entry);
    }

    private void MarkDecoded(int entry)
    {
        if (IndexList.IsDecoded(entry))
            return;
        IndexList.MarkDecoded(entry);
        if (IndexList.UndecodedCount == 0)
            IsCacheOver = true;
    }

    private object ReadRows(int entry)
    {
        int cursor = IndexList.GetPosition(entry);
        if (!IsArray)
            return ReadData(ref cursor);

        // Each row has at least one byte, so a higher number of rows means that the table is damaged.
        int count = Math.Max(IndexList.GetRowCount(entry), 0);
        if (count > Reader.Length)
            throw new InvalidDataException($"damaged table: {count} rows don't fit into its {Reader.Length} bytes");

        var rows = new List<StreamRow>(count);
        for (int i = 0; i < count; i++)
            rows.Add(ReadData(ref cursor));
        return rows;
    }

    private StreamRow ReadData(ref int cursor)
    {
        var values = new object?[TypeList.Count];
        for (int i = 0; i < values.Length; i++)
            values[i] = ReadValue(TypeList.GetAt(i).Value, ref cursor);
        return new StreamRow(TypeList, values);
    }

    private object? ReadValue(StreamType type, ref int cursor) => type switch
    {
        StreamType.Int => Reader.ReadInt32(ref cursor),
        StreamType.Long => Reader.ReadInt64(ref cursor),
        StreamType.Float => Reader.ReadFloat(ref cursor),
        StreamType.Bool => Reader.ReadBoolean(ref cursor),
        StreamType.String => ReadText(ref cursor),
        StreamType.Double => Reader.ReadDouble(ref cursor),
        _ => null,
    };

    private string ReadText(ref int cursor)
    {
        int length = Reader.ReadInt32(ref cursor);
        return Reader.ReadUTF8String(ref cursor, length);
    }
}
