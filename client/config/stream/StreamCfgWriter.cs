using System.Buffers.Binary;
using System.Text;
using Kestrun;

namespace Stream;

/// <summary>
/// Writes the values of a binary table to a buffer that grows as needed. A value is written either at
/// <see cref="Postion"/>, which then moves behind it, or at a given position, which doesn't change
/// <see cref="Postion"/>.
/// </summary>
public sealed class StreamCfgWriter(int capacity)
{
    private byte[] mBuffer = new byte[capacity];
    private int mPosition;
    private int mLength = capacity;

    /// <summary>The position at which the next value is written.</summary>
    public int Postion => mPosition;

    /// <summary>
    /// The capacity of the buffer or, after <see cref="Clone"/>, the number of bytes that were written.
    /// </summary>
    public int Length => mLength;

    /// <summary>The buffer itself, not a copy.</summary>
    public byte[] Buffer => mBuffer;

    public void WriteArray(bool isArray) => Write(StreamPos.ArrayPos, isArray);

    public void WriteIndexNum(int count) => Write(StreamPos.IndexNum, count);

    public void WriteIndexPos(int position) => Write(StreamPos.IndexPos, position);

    public void WriteTypeNum(byte count) => Write(StreamPos.TypeNum, count);

    public void Write(bool value) => Write(value ? (byte)1 : (byte)0);

    public void Write(byte value) => GetNextSpan(1)[0] = value;

    public void Write(short value) => BinaryPrimitives.WriteInt16LittleEndian(GetNextSpan(2), value);

    public void Write(int value) => BinaryPrimitives.WriteInt32LittleEndian(GetNextSpan(4), value);

    public void Write(long value) => BinaryPrimitives.WriteInt64LittleEndian(GetNextSpan(8), value);

    public void Write(float value) => BinaryPrimitives.WriteSingleLittleEndian(GetNextSpan(4), value);

    public void Write(double value) => BinaryPrimitives.WriteDoubleLittleEndian(GetNextSpan(8), value);

    public void Write(byte[] value) => Write(value, value.Length);

    public void Write(byte[] value, int len) => value.AsSpan(0, len).CopyTo(GetNextSpan(len));

    /// <summary>Writes a text in UTF-8, but not its length. The caller must write that.</summary>
    public void Write(string? value)
    {
        if (!string.IsNullOrEmpty(value))
            Encoding.UTF8.GetBytes(value, GetNextSpan(Encoding.UTF8.GetByteCount(value)));
    }

    public void Write(int[] values)
    {
        foreach (int value in values)
            Write(value);
    }

    public void Write(long[] values)
    {
        foreach (long value in values)
            Write(value);
    }

    public void Write(bool[] values)
    {
        foreach (bool value in values)
            Write(value);
    }

    public void Write(float[] values)
    {
        foreach (float value in values)
            Write(value);
    }

    public void Write(double[] values)
    {
        foreach (double value in values)
            Write(value);
    }

    public void Write(string[] values)
    {
        foreach (string value in values)
            Write(value);
    }

    public void Write(int pos, bool value) => Write(pos, value ? (byte)1 : (byte)0);

    public void Write(int pos, byte value) => GetSpan(pos, 1)[0] = value;

    public void Write(int pos, short value) => BinaryPrimitives.WriteInt16LittleEndian(GetSpan(pos, 2), value);

    public void Write(int pos, int value) => BinaryPrimitives.WriteInt32LittleEndian(GetSpan(pos, 4), value);

    public void Write(int pos, long value) => BinaryPrimitives.WriteInt64LittleEndian(GetSpan(pos, 8), value);

    public void Write(int pos, float value) => BinaryPrimitives.WriteSingleLittleEndian(GetSpan(pos, 4), value);

    public void Write(int pos, double value) => BinaryPrimitives.WriteDoubleLittleEndian(GetSpan(pos, 8), value);

    public void Write(int pos, byte[] value) => Write(pos, value, value.Length);

    public void Write(int pos, byte[] value, int len) => value.AsSpan(0, len).CopyTo(GetSpan(pos, len));

    public void Write(int pos, string? value)
    {
        if (!string.IsNullOrEmpty(value))
            Encoding.UTF8.GetBytes(value, GetSpan(pos, Encoding.UTF8.GetByteCount(value)));
    }

    public void PositionAdd(int count) => mPosition += count;

    /// <summary>
    /// Makes sure that the buffer has room for this number of bytes at the current position. Always returns true.
    /// </summary>
    public bool CanWrite(int count) => CanWrite(mPosition, count);

    public bool CanWrite(int pos, int count)
    {
        while (checked(pos + count) > mLength)
            MallocBuffer();
        return true;
    }

    /// <summary>Doubles the capacity of the buffer and keeps its content.</summary>
    public void MallocBuffer()
    {
        mLength = checked(Math.Max(mLength, 1) * 2);
        Array.Resize(ref mBuffer, mLength);
    }

    /// <summary>
    /// Cuts the buffer to the bytes that were written, plus one zero byte, and sets the position back to 0.
    /// </summary>
    [Given]
    public void Clone()
    {
        var written = new byte[mPosition + 1];
        mBuffer.AsSpan(0, Math.Min(mPosition, mBuffer.Length)).CopyTo(written);
        mBuffer = written;
        mLength = mPosition;
        mPosition = 0;
    }

    private Span<byte> GetNextSpan(int count)
    {
        var bytes = GetSpan(mPosition, count);
        mPosition += count;
        return bytes;
    }

    private Span<byte> GetSpan(int pos, int count)
    {
        // This call enlarges the buffer if necessary.
        CanWrite(pos, count);
        return mBuffer.AsSpan(pos, count);
    }
}
