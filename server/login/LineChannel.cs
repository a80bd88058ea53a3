using System.Net.Sockets;
using System.Text;

namespace Kestrun.Server;

/// <summary>Exchanges lines of ASCII text with a client.</summary>
internal sealed class LineChannel(NetworkStream stream, CancellationToken end)
{
    private const byte LINE_END = (byte)'\n';
    /// <summary>The highest length of a line in bytes.</summary>
    private const int MAX_LENGTH = 4096;

    private readonly byte[] mBuffer = new byte[MAX_LENGTH];
    /// <summary>The number of received bytes in the buffer that weren't returned yet.</summary>
    private int mSize;

    public ValueTask WriteLine(string line) => stream.WriteAsync(Encoding.ASCII.GetBytes(line + "\n"), end);

    /// <summary>Returns the next line without its line break.</summary>
    /// <exception cref="EndOfStreamException">The client has disconnected, or its line is too long.</exception>
    public async Task<string> ReadLine()
    {
        int length = mBuffer.AsSpan(0, mSize).IndexOf(LINE_END);
        while (length < 0)
        {
            // The result is also 0 if the buffer is full.
            int count = await stream.ReadAsync(mBuffer.AsMemory(mSize), end);
            if (count == 0)
                throw new EndOfStreamException();
            mSize += count;
            length = mBuffer.AsSpan(0, mSize).IndexOf(LINE_END);
        }

        string line = Encoding.ASCII.GetString(mBuffer, 0, length);
        // Move the bytes after the line to the start of the buffer.
        mSize -= length + 1;
        mBuffer.AsSpan(length + 1, mSize).CopyTo(mBuffer);
        return line;
    }
}
