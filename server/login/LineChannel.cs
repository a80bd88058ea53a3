using System.Net.Sockets;
using System.Text;

namespace Kestrun.Server;

/// <summary>Exchanges lines of ASCII text.</summary>
internal sealed class LineChannel(NetworkStream stream, CancellationToken end)
{
    private const byte LINE_END = (byte)'\n';
    private const int LONGEST = 4096;

    private readonly byte[] mBuffer = new byte[LONGEST];
    private int mSize;

    public ValueTask Write(string line) => stream.WriteAsync(Encoding.ASCII.GetBytes(line + "\n"), end);

    /// <summary>The next line without its end. A client that leaves or never ends its line makes this fail.</summary>
    public async Task<string> Read()
    {
        int length;
        while ((length = mBuffer.AsSpan(0, mSize).IndexOf(LINE_END)) < 0)
        {
            int count = await stream.ReadAsync(mBuffer.AsMemory(mSize), end);
            if (count == 0)
                throw new EndOfStreamException();
            mSize += count;
        }

        string line = Encoding.ASCII.GetString(mBuffer, 0, length);
        mSize -= length + 1;
        mBuffer.AsSpan(length + 1, mSize).CopyTo(mBuffer);
        return line;
    }
}
