/*
 * Forwards an answer to the inner stream piece by piece and applies the trouble of its WebFault on
 * the way. WriteAsync works out for each piece where the trouble lies, relative to mSent, the
 * count of bytes from finished pieces. This only fits if the pieces arrive in order and length is
 * that of the whole answer.
 */
namespace Kestrun.Server;

/// <summary>The way of an answer on which something goes wrong.</summary>
/// <param name="length">Of the whole answer.</param>
/// <param name="breakOff">Ends the connection at once.</param>
internal sealed class TroubledStream(System.IO.Stream inner, WebFault fault, long length, Action breakOff)
    : System.IO.Stream
{
    private const int PIECE = 16 * 1024;
    private static readonly TimeSpan mPause = TimeSpan.FromMilliseconds(100);

    private long mSent;

    public override bool CanRead => false;
    public override bool CanSeek => false;
    public override bool CanWrite => true;
    public override long Length => throw new NotSupportedException();
    public override long Position { get => mSent; set => throw new NotSupportedException(); }

    public override async ValueTask WriteAsync(ReadOnlyMemory<byte> data, CancellationToken stop = default)
    {
        for (int start = 0; start < data.Length; start += PIECE)
        {
            byte[] piece = data[start..Math.Min(start + PIECE, data.Length)].ToArray();
            // Hold takes its place from Byte, where -5 in an answer of 1000 bytes means 995; other
            // kinds use the middle. For 40000 bytes that is 20000, which becomes index 3616 in the
            // second piece if the first was full.
            long place = fault.Trouble != WebTrouble.Hold ? length / 2 : fault.Byte < 0 ? length + fault.Byte : fault.Byte;
            place -= mSent;
            bool isHere = place >= 0 && place < piece.Length;
            if (fault.Trouble == WebTrouble.Corrupt && isHere)
                piece[place] ^= 1;
            // The pattern covers both kinds before isHere is applied, so pieces that lie before
            // the place pass unchanged.
            if (fault.Trouble is WebTrouble.CutOff or WebTrouble.Hold && isHere)
            {
                await inner.WriteAsync(piece.AsMemory(0, (int)place), stop);
                await inner.FlushAsync(stop);
                if (fault.Trouble == WebTrouble.Hold)
                    await fault.Hold(stop);
                breakOff();
                // If breaking off has cancelled the token, the caller gets a cancellation,
                // otherwise the IOException. Either way the rest of the data isn't written.
                stop.ThrowIfCancellationRequested();
                throw new IOException("the connection was cut off on purpose");
            }
            // The pause comes before each piece, so a single write of 40000 bytes, which makes
            // three pieces, takes at least about 300 milliseconds.
            if (fault.Trouble == WebTrouble.Slow)
                await Task.Delay(mPause, stop);
            await inner.WriteAsync(piece, stop);
            mSent += piece.Length;
        }
    }

    /// <summary>
    /// Leads array writes through the same path, so that they meet the trouble and count towards
    /// mSent too.
    /// </summary>
    public override Task WriteAsync(byte[] buffer, int offset, int count, CancellationToken stop) =>
        WriteAsync(buffer.AsMemory(offset, count), stop).AsTask();

    public override void Write(byte[] buffer, int offset, int count) => throw new NotSupportedException();
    public override Task FlushAsync(CancellationToken stop) => inner.FlushAsync(stop);
    public override void Flush() => inner.Flush();
    public override int Read(byte[] buffer, int offset, int count) => throw new NotSupportedException();
    public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
    public override void SetLength(long value) => throw new NotSupportedException();
}
