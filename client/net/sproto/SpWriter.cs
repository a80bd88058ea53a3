using System.Buffers;
using System.Buffers.Binary;
using System.Text;

namespace Kestrun;

/// <summary>Writes as <see cref="SpStream"/> does: what doesn't fit only moves the position.</summary>
internal ref struct SpWriter(Span<byte> buffer, int position)
{
    public readonly Span<byte> Buffer = buffer;
    public int Position = position;

    /// <summary>Set for a second try, when a message that fits had no room while it was written.</summary>
    public bool IsNarrow { get; init; }

    /// <summary>Something is missing, although the position may be within the buffer again.</summary>
    public bool HasGap { get; private set; }

    public void Write(short value)
    {
        if (Position + sizeof(short) <= Buffer.Length)
            BinaryPrimitives.WriteInt16LittleEndian(Buffer[Position..], value);
        Position += sizeof(short);
    }

    public void Write(int value)
    {
        WriteAt(Position, value);
        Position += sizeof(int);
    }

    public void Write(long value)
    {
        if (Position + sizeof(long) <= Buffer.Length)
            BinaryPrimitives.WriteInt64LittleEndian(Buffer[Position..], value);
        Position += sizeof(long);
    }

    public void Write(byte value)
    {
        if (Position < Buffer.Length)
            Buffer[Position] = value;
        Position++;
    }

    /// <summary>The length in bytes, then the text.</summary>
    public void Write(string text)
    {
        int start = Position;
        Position += sizeof(int);
        int size = 0;
        // Nearly all texts are plain, and turned fastest as such.
        if (Position > Buffer.Length || Ascii.FromUtf16(text, Buffer[Position..], out size) != OperationStatus.Done &&
            !Encoding.UTF8.TryGetBytes(text, Buffer[Position..], out size))
            size = Encoding.UTF8.GetByteCount(text);
        Position += size;
        WriteAt(start, size);
    }

    /// <summary>Moves all from one position on to an earlier one.</summary>
    public void Move(int from, int to)
    {
        if (from == to)
            return;
        if (Position <= Buffer.Length)
            Buffer[from..Position].CopyTo(Buffer[to..]);
        else
            HasGap = true;
        Position -= from - to;
    }

    /// <summary>Fills in a length that was left open.</summary>
    public readonly void CloseLength(int start) => WriteAt(start, Position - start - sizeof(int));

    public readonly void WriteAt(int position, short value)
    {
        if (position + sizeof(short) <= Buffer.Length)
            BinaryPrimitives.WriteInt16LittleEndian(Buffer[position..], value);
    }

    private readonly void WriteAt(int position, int value)
    {
        if (position + sizeof(int) <= Buffer.Length)
            BinaryPrimitives.WriteInt32LittleEndian(Buffer[position..], value);
    }
}
