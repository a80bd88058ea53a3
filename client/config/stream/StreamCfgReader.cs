using System.Buffers.Binary;
using System.Text;
using Kestrun;

namespace Stream;

/// <summary>
/// Reads the values of a binary table, either at a given position or at a cursor that then moves behind the value. If a
/// table is incomplete or damaged, so that a value would be beyond its end, reading throws an
/// <see cref="InvalidDataException"/> with the position.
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

    /// <summary>
    /// The number of bytes that can be read. It is less than the size of the buffer if the constructor got a length.
    /// </summary>
    public int Length => mLength;

    public bool ReadArray() => ReadByte(StreamPos.ArrayPos) == 1;

    public int ReadIndexNum() => ReadInt32(StreamPos.IndexNum);

    public int ReadIndexPos() => ReadInt32(StreamPos.IndexPos);

    public byte ReadTypeNum() => ReadByte(StreamPos.TypeNum);

    public bool CanRead(int pos, int len) => pos >= 0 && len >= 0 && (long)pos + len <= mLength;

    public byte ReadByte(int pos) => GetBytes(pos, 1)[0];

    public bool ReadBoolean(int pos) => ReadByte(pos) != 0;

    public short ReadInt16(int pos) => BinaryPrimitives.ReadInt16LittleEndian(GetBytes(pos, 2));

    [Given] public ushort ReadUInt16(int pos) => BinaryPrimitives.ReadUInt16LittleEndian(GetBytes(pos, 2));

    public int ReadInt32(int pos) => BinaryPrimitives.ReadInt32LittleEndian(GetBytes(pos, 4));

    public long ReadInt64(int pos) => BinaryPrimitives.ReadInt64LittleEndian(GetBytes(pos, 8));

    public float ReadFloat(int pos) => BinaryPrimitives.ReadSingleLittleEndian(GetBytes(pos, 4));

    public double ReadDouble(int pos) => BinaryPrimitives.ReadDoubleLittleEndian(GetBytes(pos, 8));

    public string ReadUTF8String(int pos, int len) => Encoding.UTF8.GetString(GetBytes(pos, len));

    /// <summary>Returns a copy of the bytes, or null if the table doesn't have that many.</summary>
    public byte[]? ReadBytes(int pos, int len) => CanRead(pos, len) ? GetBytes(pos, len).ToArray() : null;

    public byte ReadByte(ref int cursor) => GetBytes(ref cursor, 1)[0];

    public bool ReadBoolean(ref int cursor) => ReadByte(ref cursor) != 0;

    public short ReadInt16(ref int cursor) => BinaryPrimitives.ReadInt16LittleEndian(GetBytes(ref cursor, 2));

    [Given] public ushort ReadUInt16(ref int cursor) => BinaryPrimitives.ReadUInt16LittleEndian(GetBytes(ref cursor, 2));

    public int ReadInt32(ref int cursor) => BinaryPrimitives.ReadInt32LittleEndian(GetBytes(ref cursor, 4));

    public long ReadInt64(ref int cursor) => BinaryPrimitives.ReadInt64LittleEndian(GetBytes(ref cursor, 8));

    public float ReadFloat(ref int cursor) => BinaryPrimitives.ReadSingleLittleEndian(GetBytes(ref cursor, 4));

    public double ReadDouble(ref int cursor) => BinaryPrimitives.ReadDoubleLittleEndian(GetBytes(ref cursor, 8));

    public string ReadUTF8String(ref int cursor, int len) => Encoding.UTF8.GetString(GetBytes(ref cursor, len));

    public byte[]? ReadBytes(ref int cursor, int len) => CanRead(cursor, len) ? GetBytes(ref cursor, len).ToArray() : null;

    /// <summary>Releases the bytes. Afterwards every read fails.</summary>
    public void Clear()
    {
        mBuffer = [];
        mLength = 0;
    }

    /// <summary>Returns the bytes themselves, not a copy.</summary>
    internal ReadOnlySpan<byte> GetBytes(int pos, int len)
    {
        if (!CanRead(pos, len))
            throw new InvalidDataException($"damaged table: it has {mLength} bytes, but {len} bytes are needed at position {pos}");
        return mBuffer.AsSpan(pos, len);
    }

    private ReadOnlySpan<byte> GetBytes(ref int cursor, int len)
    {
        var bytes = GetBytes(cursor, len);
        cursor += len;
        return bytes;
    }
}
