using System.Buffers.Binary;
using System.Text;

namespace Kestrun;

/// <summary>
/// A byte buffer with a position. Numbers are little-endian. Data that doesn't fit isn't written, but it still moves
/// the position. So the position shows how large the buffer should have been.
/// </summary>
public sealed class SpStream
{
    /// <summary>The protocol tag of the request that was last written to this stream.</summary>
    public int tag;

    private byte[] mBuffer;
    private int mOffset;
    /// <summary>The index where the usable buffer ends, not a count.</summary>
    private int mLength;
    private int mPosition;
    private int mTail;

    public SpStream(int len)
    {
        mBuffer = new byte[len];
        mLength = len;
    }

    public SpStream(byte[] bytes, int offset, int length, int tail)
    {
        mBuffer = bytes;
        Init(offset, length, tail);
    }

    public int Position { get => mPosition; set => mPosition = value; }
    public int Offset => mOffset;
    /// <summary>The size of the content.</summary>
    public int Length => mTail - mOffset;
    /// <summary>The index where the usable buffer ends.</summary>
    public int Capacity => mLength;
    [Given] public int Available => mLength - mPosition;
    /// <summary>The index where the content ends.</summary>
    public int Tail => mTail;
    public byte[] Buffer => mBuffer;
    public bool IsOverflow => mPosition > mLength;

    /// <summary>
    /// The content from the position on. If no content was declared, everything to the end of the usable buffer.
    /// </summary>
    internal ReadOnlySpan<byte> Unread
    {
        get
        {
            int end = mTail > mPosition ? mTail : mLength;
            return end > mPosition ? mBuffer.AsSpan(mPosition, end - mPosition) : [];
        }
    }

    /// <summary>Declares which part of the buffer can be used, and sets the position to its start.</summary>
    /// <param name="offset">The index at which the content begins.</param>
    /// <param name="length">The size of the usable part, from the offset on.</param>
    /// <param name="tail">The size of the content. A negative number counts as 0.</param>
    public void Init(int offset, int length, int tail)
    {
        mOffset = offset;
        mLength = offset + length;
        mPosition = offset;
        mTail = offset + Math.Max(tail, 0);
    }

    /// <summary>Replaces the content with a copy of some bytes. They must fit into the buffer.</summary>
    /// <param name="index">The index of the first byte to copy.</param>
    /// <param name="offset">The index at which the content begins in this buffer.</param>
    /// <param name="length">The number of bytes to copy. Afterwards the usable buffer ends behind them.</param>
    /// <param name="tail">The size of the content, which is usually the same number.</param>
    public void FillBuffer(byte[] bytes, int index, int offset, int length, int tail)
    {
        Array.Clear(mBuffer, 0, mLength);
        bytes.AsSpan(index, length).CopyTo(mBuffer.AsSpan(offset));
        Init(offset, length, tail);
    }

    /// <summary>Replaces the buffer by a new one of the given length.</summary>
    /// <param name="offset">The index at which the content begins in the new buffer.</param>
    /// <param name="tail">The size of the content. A negative number counts as 0.</param>
    /// <param name="fill">True to copy the old content into the new buffer.</param>
    public void ResizeBuffer(int offset, int length, int tail, bool fill)
    {
        byte[] buffer = new byte[length];
        if (fill)
            mBuffer.AsSpan(mOffset, Length).CopyTo(buffer.AsSpan(offset));
        mBuffer = buffer;
        Init(offset, length - offset, tail);
    }

    public void ClearBuffer()
    {
        Array.Clear(mBuffer, 0, mLength);
        Reset();
    }

    public void Reset() => mPosition = mTail = mOffset;

    public bool CanWrite(int n) => mPosition + n <= mLength;

    public void PositionAdd(int n)
    {
        mPosition += n;
        if (mPosition > mTail)
            mTail = Math.Min(mPosition, mLength);
    }

    public void Write(short value)
    {
        if (CanWrite(sizeof(short)))
            BinaryPrimitives.WriteInt16LittleEndian(mBuffer.AsSpan(mPosition), value);
        PositionAdd(sizeof(short));
    }

    public void Write(int value)
    {
        if (CanWrite(sizeof(int)))
            BinaryPrimitives.WriteInt32LittleEndian(mBuffer.AsSpan(mPosition), value);
        PositionAdd(sizeof(int));
    }

    public void Write(long value)
    {
        if (CanWrite(sizeof(long)))
            BinaryPrimitives.WriteInt64LittleEndian(mBuffer.AsSpan(mPosition), value);
        PositionAdd(sizeof(long));
    }

    public void Write(byte value)
    {
        if (CanWrite(1))
            mBuffer[mPosition] = value;
        PositionAdd(1);
    }

    public void Write(byte[] bytes) => Write(bytes, 0, bytes.Length);

    public void Write(byte[] bytes, int index, int length)
    {
        if (CanWrite(length))
            bytes.AsSpan(index, length).CopyTo(mBuffer.AsSpan(mPosition));
        PositionAdd(length);
    }

    public byte ReadByte() => Take(1)[0];
    [Given] public bool ReadBoolean() => ReadByte() != 0;
    [Given] public short ReadInt16() => BinaryPrimitives.ReadInt16LittleEndian(Take(sizeof(short)));
    [Given] public ushort ReadUInt16() => BinaryPrimitives.ReadUInt16LittleEndian(Take(sizeof(ushort)));
    [Given] public int ReadInt32() => BinaryPrimitives.ReadInt32LittleEndian(Take(sizeof(int)));
    [Given] public long ReadInt64() => BinaryPrimitives.ReadInt64LittleEndian(Take(sizeof(long)));
    [Given] public string ReadUTF8String(int len) => Encoding.UTF8.GetString(Take(len));
    public void MoveCursor(int n) => mPosition += n;

    public int Read(byte[] bytes) => Read(bytes, 0, bytes.Length);

    /// <summary>Reads bytes, but not beyond the end of the content.</summary>
    /// <returns>The number of bytes that were read.</returns>
    public int Read(byte[] bytes, int offset, int length)
    {
        int count = Math.Clamp(mTail - mPosition, 0, length);
        Take(count).CopyTo(bytes.AsSpan(offset));
        return count;
    }

    [Given] public string Convert2Base64() => Convert.ToBase64String(mBuffer, mPosition, Length);

    private ReadOnlySpan<byte> Take(int count)
    {
        var taken = mBuffer.AsSpan(mPosition, count);
        mPosition += count;
        return taken;
    }
}
