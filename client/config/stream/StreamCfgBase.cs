using Kestrun;

namespace Stream;

/// <summary>
/// An open binary table: its header, columns and index. A record is decoded only when it is requested.
/// </summary>
[Given]
public class StreamCfgBase
{
    private readonly StreamCfgReader mReader;

    /// <param name="cacheByte">
    /// The value of <see cref="IsCacheByte"/>. It has no other effect: the bytes always stay in memory until
    /// <see cref="Clear"/>.
    /// </param>
    protected StreamCfgBase(byte[] bytes, bool cacheByte)
    {
        mReader = new StreamCfgReader(bytes);
        IsCacheByte = cacheByte;
        IsArray = mReader.ReadArray();
        TypeList = ReadTypeList();
        IndexList = new StreamIndex(mReader, IsArray, mReader.ReadIndexNum(), mReader.ReadIndexPos());
        IsInited = true;
    }

    public bool IsInited { get; }

    /// <summary>True if a key holds a list of rows instead of a single row.</summary>
    public bool IsArray { get; }

    public bool IsCacheByte { get; }

    /// <summary>The columns, in the order of their values in a row.</summary>
    public OrderedDictionary<string, StreamType> TypeList { get; private set; }

    public StreamIndex IndexList { get; private set; }

    /// <summary>The keys whose records have not been decoded yet.</summary>
    public IEnumerable<string> UnLoadList => GetUndecodedEntries().Select(IndexList.GetKeyText);

    protected StreamCfgReader Reader => mReader;

    public IndexData? GetIndex(string key)
    {
        int entry = IndexList.Find(key);
        return entry < 0 ? null : IndexList[entry];
    }

    /// <summary>Releases the bytes, the columns and the index. Afterwards no key can be found.</summary>
    public virtual void Clear()
    {
        mReader.Clear();
        TypeList = [];
        IndexList = new StreamIndex(mReader, IsArray, count: 0, position: 0);
    }

    public bool ReadBool(int pos) => mReader.ReadBoolean(pos);

    public byte ReadByte(int pos) => mReader.ReadByte(pos);

    public byte[]? ReadBytes(int pos, int len) => mReader.ReadBytes(pos, len);

    public short ReadShort(int pos) => mReader.ReadInt16(pos);

    public int ReadInt(int pos) => mReader.ReadInt32(pos);

    public long ReadLong(int pos) => mReader.ReadInt64(pos);

    public float ReadFloat(int pos) => mReader.ReadFloat(pos);

    public double ReadDouble(int pos) => mReader.ReadDouble(pos);

    public string ReadString(int pos, int len) => mReader.ReadUTF8String(pos, len);

    public int[] ReadIntArr(int pos, int len) => ReadArr(pos, len, sizeof(int), mReader.ReadInt32);

    public long[] ReadLongArr(int pos, int len) => ReadArr(pos, len, sizeof(long), mReader.ReadInt64);

    public float[] ReadFloatArr(int pos, int len) => ReadArr(pos, len, sizeof(float), mReader.ReadFloat);

    protected IEnumerable<int> GetUndecodedEntries() =>
        Enumerable.Range(0, IndexList.Count).Where(entry => !IndexList.IsDecoded(entry));

    private T[] ReadArr<T>(int pos, int len, int valueSize, Func<int, T> read)
    {
        if (!mReader.CanRead(pos, checked(len * valueSize)))
            throw new InvalidDataException($"damaged table: there aren't {len} values at position {pos}");

        var values = new T[len];
        for (int i = 0; i < len; i++)
            values[i] = read(pos + i * valueSize);
        return values;
    }

    private OrderedDictionary<string, StreamType> ReadTypeList()
    {
        int count = mReader.ReadTypeNum();
        var columns = new OrderedDictionary<string, StreamType>(count);
        int cursor = StreamPos.TypeIndexPos;
        for (int i = 0; i < count; i++)
        {
            var type = (StreamType)mReader.ReadByte(ref cursor);
            int nameLength = mReader.ReadByte(ref cursor);
            string name = mReader.ReadUTF8String(ref cursor, nameLength);
            if (!columns.TryAdd(name, type))
                throw new InvalidDataException($"damaged table: the column '{name}' occurs twice");
        }

        return columns;
    }
}
