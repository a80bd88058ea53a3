/*
 * Passes a response on to the inner stream in blocks and changes, delays, stops or cuts it on the
 * way. GetFaultPosition fixes the affected byte once, from the length of the whole response, and
 * WriteAsync compares it with mSent, which keeps counting from one call to the next. Writes must
 * therefore come one after another, in the order of the response.
 */
namespace Kestrun.Server;

/// <summary>Writes a response with the error that a <see cref="WebFault"/> describes.</summary>
/// <param name="length">The length of the whole response in bytes.</param>
/// <param name="disconnect">Closes the connection at once.</param>
internal sealed class FaultyStream(System.IO.Stream inner, WebFault fault, long length, Action disconnect)
    : System.IO.Stream
{
    private const int BLOCK_SIZE = 16 * 1024;
    private static readonly TimeSpan mDelay = TimeSpan.FromMilliseconds(100);

    /// <summary>The position in the response at which the error occurs. A slow response ignores it.</summary>
    private readonly long mFaultPosition = GetFaultPosition(fault, length);
    private long mSent;

    public override bool CanRead => false;
    public override bool CanSeek => false;
    public override bool CanWrite => true;
    public override long Length => throw new NotSupportedException();
    public override long Position { get => mSent; set => throw new NotSupportedException(); }

    public override async ValueTask WriteAsync(ReadOnlyMemory<byte> data, CancellationToken stop = default)
    {
        for (int start = 0; start < data.Length; start += BLOCK_SIZE)
        {
            // The copy lets one byte be changed without touching the caller's data.
            byte[] block = data[start..Math.Min(start + BLOCK_SIZE, data.Length)].ToArray();
            // For a length of 100000 the position is 50000. If all blocks are full, the fourth
            // starts at 49152 and the index in it is 848. Earlier blocks get an index beyond their
            // end, later ones a negative index, so the error occurs once.
            long positionInBlock = mFaultPosition - mSent;
            bool isFaultInBlock = positionInBlock >= 0 && positionInBlock < block.Length;
            if (fault.Kind == WebFaultKind.Corrupt && isFaultInBlock)
                block[positionInBlock] ^= 1;
            if (fault.Kind is WebFaultKind.Disconnect or WebFaultKind.Hold && isFaultInBlock)
            {
                // The flush pushes out the bytes before the error, which could otherwise still be
                // in a buffer when the connection ends.
                await inner.WriteAsync(block.AsMemory(0, (int)positionInBlock), stop);
                await inner.FlushAsync(stop);
                // Hold only ends when the token is cancelled, and then throws, so the lines below
                // run for Disconnect alone.
                if (fault.Kind == WebFaultKind.Hold)
                    await fault.Hold(stop);
                disconnect();
                stop.ThrowIfCancellationRequested();
                throw new IOException("the connection was cut off on purpose");
            }
            if (fault.Kind == WebFaultKind.Slow)
                await Task.Delay(mDelay, stop);
            await inner.WriteAsync(block, stop);
            mSent += block.Length;
        }
    }

    public override Task WriteAsync(byte[] buffer, int offset, int count, CancellationToken stop) =>
        WriteAsync(buffer.AsMemory(offset, count), stop).AsTask();

    public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();
    public override Task FlushAsync(CancellationToken stop) => inner.FlushAsync(stop);
    public override void Flush() => inner.Flush();
    public override int Read(byte[] buffer, int offset, int count) => throw new NotSupportedException();
    public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
    public override void SetLength(long value) => throw new NotSupportedException();

    private static long GetFaultPosition(WebFault fault, long length)
    {
        if (fault.Kind != WebFaultKind.Hold)
            return length / 2;
        // With a length of 1000, -10 gives 990, so the last ten bytes are held back. A position
        // outside the response is never reached, and everything is sent.
        return fault.HoldPosition < 0 ? length + fault.HoldPosition : fault.HoldPosition;
    }
}
