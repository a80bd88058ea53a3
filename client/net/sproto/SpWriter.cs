using System.Buffers.Binary;
using System.Text;

namespace Kestrun;

/// <summary>Writes as <see cref="SpStream"/> does: what doesn't fit only moves the position.</summary>
internal ref struct SpWriter(Span<byte> buffer, int position)
{
    private readonly Span<byte> mBuffer = buffer;

    public int Position = position;

    public void Write(short value)
    {
        if (Position + sizeof(short) <= mBuffer.Length)
            BinaryPrimitives.WriteInt16LittleEndian(mBuffer[Position..], value);
        Position += sizeof(short);
    }

    public void Write(int value)
    {
        WriteAt(Position, value);
        Position += sizeof(int);
    }

    public void Write(long value)
    {
        if (Position + sizeof(long) <= mBuffer.Length)
            BinaryPrimitives.WriteInt64LittleEndian(mBuffer[Position..], value);
        Position += sizeof(long);
    }

    public void Write(byte value)
    {
        if (Position < mBuffer.Length)
            mBuffer[Position] = value;
        Position++;
    }

    /// <summary>The length in bytes, then the text.</summary>
    public void Write(string text)
    {
        int start = Position;
        Position += sizeof(int);
        if (Position > mBuffer.Length || !Encoding.UTF8.TryGetBytes(text, mBuffer[Position..], out int size))
            size = Encoding.UTF8.GetByteCount(text);
        Position += size;
        WriteAt(start, size);
    }

    /// <summary>Fills in a length that was left open.</summary>
    public readonly void CloseLength(int start) => WriteAt(start, Position - start - sizeof(int));

    public readonly void WriteAt(int position, short value)
    {
        if (position + sizeof(short) <= mBuffer.Length)
            BinaryPrimitives.WriteInt16LittleEndian(mBuffer[position..], value);
    }

    private readonly void WriteAt(int position, int value)
    {
        if (position + sizeof(int) <= mBuffer.Length)
            BinaryPrimitives.WriteInt32LittleEndian(mBuffer[position..], value);
    }
}
