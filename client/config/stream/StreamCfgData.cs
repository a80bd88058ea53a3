using Kestrun;
using Kestrun.Config;

namespace Stream;

/// <summary>
/// An open binary table that turns its rows into records of the table's class, or hands them out as they are.
/// Whatever decodes a record takes its key off the list of undecoded ones.
/// </summary>
public sealed partial class StreamCfgData : StreamCfgBase
{
    private readonly Type? mType;

    /// <summary>Opens a table for its plain rows, without a record class.</summary>
    public StreamCfgData(byte[] bytes) : base(bytes, cacheByte: true)
    {
    }

    /// <param name="className">A class of the namespace Kestrun.Config.</param>
    public StreamCfgData(byte[] bytes, string className) : this(bytes, true, className)
    {
    }

    public StreamCfgData(byte[] bytes, bool cacheByte, string className) : base(bytes, cacheByte)
    {
        mType = KxConfig.FindClass(className);
        if (mType is null)
            LogHelper.Error("StreamCfgData.ParseProperty() can't find class " + className);
    }

    /// <summary>True once every record has been decoded. A table without records never gets there.</summary>
    public bool IsCacheOver { get; private set; }

    public KxConfig? GetConfig(string key)
    {
        int entry = FindEntry(key);
        return entry < 0 ? null : ReadConfig(entry);
    }

    /// <summary>A new record for every key. Closes the table.</summary>
    public Dictionary<string, KxConfig> GetAllConfig() => TakeConfigs(Enumerable.Range(0, IndexList.Count));

    /// <summary>The records that nobody has asked for yet. Closes the table.</summary>
    public Dictionary<string, KxConfig> GetLeftConfig() => TakeConfigs(UnloadedEntries());

    /// <summary>The key's row, or its list of rows in an array table.</summary>
    [Given]
    public object? GetObject(string key)
    {
        int entry = FindEntry(key);
        return entry < 0 ? null : ReadObject(entry);
    }

    /// <summary>The same as <see cref="GetLeftObject"/>: rows that were handed out before are not in it.</summary>
    [Given] public Dictionary<string, object> GetAllObject() => GetLeftObject();

    public Dictionary<string, object> GetLeftObject() =>
        UnloadedEntries().ToDictionary(IndexList.KeyText, ReadObject);

    private int FindEntry(string key) => string.IsNullOrEmpty(key) ? -1 : IndexList.Find(key);

    private Dictionary<string, KxConfig> TakeConfigs(IEnumerable<int> entries)
    {
        var records = new Dictionary<string, KxConfig>(IndexList.Count);
        foreach (int entry in entries)
        {
            // A record that can't be decoded leaves the list, the others stay on it: the next call gets all of them.
            if (CreateConfig(entry) is { } record)
                records.Add(IndexList.KeyText(entry), record);
        }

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
            MarkDecoded(entry);
            throw new InvalidDataException($"{mType.Name} '{IndexList.KeyText(entry)}': {error.Message}", error);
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
        IsCacheOver |= IndexList.Left == 0;
    }

    private object ReadRows(int entry)
    {
        int cursor = IndexList.Position(entry);
        if (!IsArray)
            return ReadData(ref cursor);

        // Every row takes at least a byte, so a longer list can only be a damaged one.
        int count = Math.Max(IndexList.RowCount(entry), 0);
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
        StreamType.String => Reader.ReadUTF8String(ref cursor, Reader.ReadInt32(ref cursor)),
        StreamType.Double => Reader.ReadDouble(ref cursor),
        _ => null,
    };
}
