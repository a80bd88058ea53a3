using System.Buffers.Binary;
using System.Text;
using Kestrun;

namespace Stream;

/// <summary>
/// Reads the values of a binary table. Each one can be read at a given position, or at a cursor that moves on by the
/// value's width. Nothing past the end is ever read: a table that is cut short or lies about its lengths fails with
/// an <see cref="InvalidDataException"/> that says where.
/// </summary>
public sealed class StreamCfgReader
{
    private byte[] mBuffer;
    private int mLength;

    public StreamCfgReader(byte[] buffer) : this(buffer, buffer.Length)
    {
    }

    public StreamCfgReader(byte[] buffer, int length)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThan((uint)length, (uint)buffer.Length, nameof(length));
        mBuffer = buffer;
        mLength = length;
    }

    /// <summary>The usable bytes: fewer than the buffer holds when a length was given.</summary>
    public int Length => mLength;

    public bool ReadArray() => ReadByte(StreamPos.ArrayPos) == 1;

    public int ReadIndexNum() => ReadInt32(StreamPos.IndexNum);

    public int ReadIndexPos() => ReadInt32(StreamPos.IndexPos);

    public byte ReadTypeNum() => ReadByte(StreamPos.TypeNum);

    public bool CanRead(int pos, int len) => pos >= 0 && len >= 0 && (long)pos + len <= mLength;

    public byte ReadByte(int pos) => Bytes(pos, 1)[0];

    public bool ReadBoolean(int pos) => ReadByte(pos) != 0;

    public short ReadInt16(int pos) => BinaryPrimitives.ReadInt16LittleEndian(Bytes(pos, 2));

    [Given] public ushort ReadUInt16(int pos) => BinaryPrimitives.ReadUInt16LittleEndian(Bytes(pos, 2));

    public int ReadInt32(int pos) => BinaryPrimitives.ReadInt32LittleEndian(Bytes(pos, 4));

    public long ReadInt64(int pos) => BinaryPrimitives.ReadInt64LittleEndian(Bytes(pos, 8));

    public float ReadFloat(int pos) => BinaryPrimitives.ReadSingleLittleEndian(Bytes(pos, 4));

    public double ReadDouble(int pos) => BinaryPrimitives.ReadDoubleLittleEndian(Bytes(pos, 8));

    public string ReadUTF8String(int pos, int len) => Encoding.UTF8.GetString(Bytes(pos, len));

    /// <summary>A copy of the bytes, or null when they aren't all there.</summary>
    public byte[]? ReadBytes(int pos, int len) => CanRead(pos, len) ? Bytes(pos, len).ToArray() : null;

    public byte ReadByte(ref int cursor) => Bytes(ref cursor, 1)[0];

    public bool ReadBoolean(ref int cursor) => ReadByte(ref cursor) != 0;

    public short ReadInt16(ref int cursor) => BinaryPrimitives.ReadInt16LittleEndian(Bytes(ref cursor, 2));

    [Given] public ushort ReadUInt16(ref int cursor) => BinaryPrimitives.ReadUInt16LittleEndian(Bytes(ref cursor, 2));

    public int ReadInt32(ref int cursor) => BinaryPrimitives.ReadInt32LittleEndian(Bytes(ref cursor, 4));

    public long ReadInt64(ref int cursor) => BinaryPrimitives.ReadInt64LittleEndian(Bytes(ref cursor, 8));

    public float ReadFloat(ref int cursor) => BinaryPrimitives.ReadSingleLittleEndian(Bytes(ref cursor, 4));

    public double ReadDouble(ref int cursor) => BinaryPrimitives.ReadDoubleLittleEndian(Bytes(ref cursor, 8));

    public string ReadUTF8String(ref int cursor, int len) => Encoding.UTF8.GetString(Bytes(ref cursor, len));

    public byte[]? ReadBytes(ref int cursor, int len) => CanRead(cursor, len) ? Bytes(ref cursor, len).ToArray() : null;

    /// <summary>Drops the bytes; every read fails from here on.</summary>
    public void Clear()
    {
        mBuffer = [];
        mLength = 0;
    }

    /// <summary>The bytes themselves, without a copy.</summary>
    internal ReadOnlySpan<byte> Bytes(int pos, int len)
    {
        if (!CanRead(pos, len))
            throw new InvalidDataException($"damaged table: {len} bytes wanted at {pos}, but it has {mLength}");
        return mBuffer.AsSpan(pos, len);
    }

    private ReadOnlySpan<byte> Bytes(ref int cursor, int len)
    {
        var bytes = Bytes(cursor, len);
        cursor += len;
        return bytes;
    }
}
