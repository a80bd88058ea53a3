using System.Buffers;
using System.Net.Sockets;

namespace Kestrun;

/// <summary>
/// Sends without ever waiting: what the system doesn't take at once follows by itself, in its order. So a server that
/// reads nothing holds up no frame.
/// </summary>
public sealed class SocketWriter
{
    /// <summary>Bytes that may wait for the server. A client that plays says far less in a whole minute.</summary>
    private const int MOST_WAITING = 1 << 18;

    private readonly Socket mSocket;
    private readonly Action<Exception> mFailed;
    private readonly Lock mLock = new();
    private ArrayBufferWriter<byte> mWaiting = new();
    private ArrayBufferWriter<byte> mLeaving = new();
    private bool mIsLeaving;

    /// <param name="socket">A connected one.</param>
    /// <param name="failed">Called at most once for each failure, on any thread.</param>
    public SocketWriter(Socket socket, Action<Exception> failed)
    {
        mSocket = socket;
        mFailed = failed;
        socket.Blocking = false;
    }

    public void Send(ReadOnlySpan<byte> bytes)
    {
        lock (mLock)
        {
            if (!mIsLeaving)
            {
                int sent = mSocket.Send(bytes, SocketFlags.None, out SocketError error);
                if (error is not (SocketError.Success or SocketError.WouldBlock))
                    throw new SocketException((int)error);
                bytes = bytes[sent..];
            }

            if (bytes.IsEmpty)
                return;
            if (mWaiting.WrittenCount + bytes.Length > MOST_WAITING)
                throw new IOException("the server doesn't read what it is sent");
            mWaiting.Write(bytes);
            if (mIsLeaving)
                return;
            mIsLeaving = true;
        }

        _ = SendRest();
    }

    private async Task SendRest()
    {
        try
        {
            while (TakeWaiting())
            {
                for (ReadOnlyMemory<byte> rest = mLeaving.WrittenMemory; !rest.IsEmpty;)
                    rest = rest[await mSocket.SendAsync(rest).ConfigureAwait(false)..];
            }
        }
        catch (Exception e)
        {
            mFailed(e);
        }
    }

    private bool TakeWaiting()
    {
        lock (mLock)
        {
            (mWaiting, mLeaving) = (mLeaving, mWaiting);
            mWaiting.ResetWrittenCount();
            return mIsLeaving = mLeaving.WrittenCount > 0;
        }
    }
}
