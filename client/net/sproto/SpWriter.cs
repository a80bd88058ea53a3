using System.Buffers;
using System.Buffers.Binary;
using System.Text;

namespace Kestrun;

/// <summary>Writes to a buffer. Data that doesn't fit only moves the position, as in <see cref="SpStream"/>.</summary>
internal ref struct SpWriter(Span<byte> buffer, int position)
{
    public readonly Span<byte> Buffer = buffer;
    public int Position = position;

    /// <summary>
    /// True for a second attempt to write a message that didn't fit into the buffer. The second attempt counts the
    /// words of each record first, instead of leaving space for their maximum number.
    /// </summary>
    public bool CountsWordsFirst { get; init; }

    /// <summary>
    /// True if some data didn't fit into the buffer. The position may not show this, because <see cref="CloseGap"/>
    /// reduces it.
    /// </summary>
    public bool HasMissingData { get; private set; }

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

    /// <summary>Writes the length of a text in bytes, then the text.</summary>
    public void Write(string text)
    {
        int start = Position;
        Position += sizeof(int);

        int size = 0;
        bool isWritten = false;
        if (Position <= Buffer.Length)
        {
            Span<byte> target = Buffer[Position..];
            // Nearly all texts are ASCII, which is faster to convert.
            isWritten = Ascii.FromUtf16(text, target, out size) == OperationStatus.Done ||
                Encoding.UTF8.TryGetBytes(text, target, out size);
        }

        // A text that doesn't fit still moves the position, which can then be beyond the end of the buffer.
        if (!isWritten)
            size = Encoding.UTF8.GetByteCount(text);
        Position += size;
        WriteAt(start, size);
    }

    /// <summary>Removes unused space by moving all data behind it.</summary>
    public void CloseGap(int gapStart, int gapEnd)
    {
        if (gapStart == gapEnd)
            return;
        if (Position <= Buffer.Length)
            Buffer[gapEnd..Position].CopyTo(Buffer[gapStart..]);
        else
        {
            // The position is beyond the end of the buffer, so some data didn't fit and wasn't written. Remember this,
            // because the position may be inside the buffer again after the next line.
            HasMissingData = true;
        }

        Position -= gapEnd - gapStart;
    }

    /// <summary>Writes the length of a part into the space that was left for it.</summary>
    public readonly void WriteLength(int start) => WriteAt(start, Position - start - sizeof(int));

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
