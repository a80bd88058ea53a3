using System.Buffers.Binary;
using System.Text;
using Kestrun;

namespace Stream;

/// <summary>
/// Writes the values of a binary table into a buffer that grows as needed: one after another at <see cref="Postion"/>,
/// or at a given position, which leaves <see cref="Postion"/> as it is.
/// </summary>
public sealed class StreamCfgWriter(int capacity)
{
    private byte[] mBuffer = new byte[capacity];
    private int mPosition;
    private int mLength = capacity;

    /// <summary>Where the next value goes.</summary>
    public int Postion => mPosition;

    /// <summary>The capacity; after <see cref="Clone"/> the number of bytes written.</summary>
    public int Length => mLength;

    /// <summary>The array that is written to, not a copy.</summary>
    public byte[] Buffer => mBuffer;

    public void WriteArray(bool isArray) => Write(StreamPos.ArrayPos, isArray);

    public void WriteIndexNum(int count) => Write(StreamPos.IndexNum, count);

    public void WriteIndexPos(int position) => Write(StreamPos.IndexPos, position);

    public void WriteTypeNum(byte count) => Write(StreamPos.TypeNum, count);

    public void Write(bool value) => Write(value ? (byte)1 : (byte)0);

    public void Write(byte value) => Next(1)[0] = value;

    public void Write(short value) => BinaryPrimitives.WriteInt16LittleEndian(Next(2), value);

    public void Write(int value) => BinaryPrimitives.WriteInt32LittleEndian(Next(4), value);

    public void Write(long value) => BinaryPrimitives.WriteInt64LittleEndian(Next(8), value);

    public void Write(float value) => BinaryPrimitives.WriteSingleLittleEndian(Next(4), value);

    public void Write(double value) => BinaryPrimitives.WriteDoubleLittleEndian(Next(8), value);

    public void Write(byte[] value) => Write(value, value.Length);

    public void Write(byte[] value, int len) => value.AsSpan(0, len).CopyTo(Next(len));

    /// <summary>Writes the text's UTF-8 bytes alone; its length is the caller's to write.</summary>
    public void Write(string? value)
    {
        if (!string.IsNullOrEmpty(value))
            Encoding.UTF8.GetBytes(value, Next(Encoding.UTF8.GetByteCount(value)));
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

    public void Write(int pos, byte value) => At(pos, 1)[0] = value;

    public void Write(int pos, short value) => BinaryPrimitives.WriteInt16LittleEndian(At(pos, 2), value);

    public void Write(int pos, int value) => BinaryPrimitives.WriteInt32LittleEndian(At(pos, 4), value);

    public void Write(int pos, long value) => BinaryPrimitives.WriteInt64LittleEndian(At(pos, 8), value);

    public void Write(int pos, float value) => BinaryPrimitives.WriteSingleLittleEndian(At(pos, 4), value);

    public void Write(int pos, double value) => BinaryPrimitives.WriteDoubleLittleEndian(At(pos, 8), value);

    public void Write(int pos, byte[] value) => Write(pos, value, value.Length);

    public void Write(int pos, byte[] value, int len) => value.AsSpan(0, len).CopyTo(At(pos, len));

    public void Write(int pos, string? value)
    {
        if (!string.IsNullOrEmpty(value))
            Encoding.UTF8.GetBytes(value, At(pos, Encoding.UTF8.GetByteCount(value)));
    }

    public void PositionAdd(int count) => mPosition += count;

    /// <summary>Makes room for that many bytes at the current position.</summary>
    public bool CanWrite(int count) => CanWrite(mPosition, count);

    public bool CanWrite(int pos, int count)
    {
        while (checked(pos + count) > mLength)
            MallocBuffer();
        return true;
    }

    /// <summary>Doubles the capacity and keeps the content.</summary>
    public void MallocBuffer()
    {
        mLength = checked(Math.Max(mLength, 1) * 2);
        Array.Resize(ref mBuffer, mLength);
    }

    /// <summary>Cuts the buffer to the bytes written, with one zero byte behind them, and starts over.</summary>
    [Given]
    public void Clone()
    {
        var written = new byte[mPosition + 1];
        mBuffer.AsSpan(0, Math.Min(mPosition, mBuffer.Length)).CopyTo(written);
        mBuffer = written;
        mLength = mPosition;
        mPosition = 0;
    }

    private Span<byte> Next(int count)
    {
        var bytes = At(mPosition, count);
        mPosition += count;
        return bytes;
    }

    private Span<byte> At(int pos, int count)
    {
        CanWrite(pos, count);
        return mBuffer.AsSpan(pos, count);
    }
}
