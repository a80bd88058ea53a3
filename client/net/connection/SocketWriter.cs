using System.Buffers;
using System.Net.Sockets;

namespace Kestrun;

/// <summary>
/// Sends data without blocking, so that a server that doesn't read its data can't stop the game's main loop. Data that
/// the operating system doesn't accept at once is sent later, in the same order.
/// </summary>
public sealed class SocketWriter
{
    /// <summary>
    /// The maximum number of bytes that wait to be sent. A normal client sends far less in a whole minute.
    /// </summary>
    private const int MAX_WAITING_BYTES = 1 << 18;

    private readonly Socket mSocket;
    private readonly Action<Exception> mOnFailed;
    private readonly Lock mLock = new();
    private ArrayBufferWriter<byte> mWaitingBytes = new();
    private ArrayBufferWriter<byte> mSendingBytes = new();
    private bool mIsSending;

    /// <param name="socket">A socket that is connected.</param>
    /// <param name="onFailed">Called when sending has failed, on any thread.</param>
    public SocketWriter(Socket socket, Action<Exception> onFailed)
    {
        mSocket = socket;
        mOnFailed = onFailed;
        socket.Blocking = false;
    }

    public void Send(ReadOnlySpan<byte> bytes)
    {
        lock (mLock)
        {
            // While older data waits, new data must wait behind it.
            if (!mIsSending)
            {
                int sent = mSocket.Send(bytes, SocketFlags.None, out SocketError error);
                if (error is not (SocketError.Success or SocketError.WouldBlock))
                    throw new SocketException((int)error);
                bytes = bytes[sent..];
            }

            if (bytes.IsEmpty)
                return;
            if (mWaitingBytes.WrittenCount + bytes.Length > MAX_WAITING_BYTES)
                throw new IOException("the server doesn't read the data that the client sends");
            mWaitingBytes.Write(bytes);

            if (mIsSending)
                return;
            mIsSending = true;
        }

        _ = SendWaitingBytes();
    }

    private async Task SendWaitingBytes()
    {
        try
        {
            while (TryTakeWaitingBytes())
            {
                ReadOnlyMemory<byte> remaining = mSendingBytes.WrittenMemory;
                while (!remaining.IsEmpty)
                {
                    int sent = await mSocket.SendAsync(remaining).ConfigureAwait(false);
                    remaining = remaining[sent..];
                }
            }
        }
        catch (Exception e)
        {
            mOnFailed(e);
        }
    }

    /// <summary>Moves the waiting data to <see cref="mSendingBytes"/>. Returns false if no data waits.</summary>
    private bool TryTakeWaitingBytes()
    {
        lock (mLock)
        {
            // Exchange the buffers: the data of the other one has been sent, so it can collect new data.
            (mWaitingBytes, mSendingBytes) = (mSendingBytes, mWaitingBytes);
            mWaitingBytes.ResetWrittenCount();
            mIsSending = mSendingBytes.WrittenCount > 0;
            return mIsSending;
        }
    }
}
