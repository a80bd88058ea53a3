using System.Globalization;
using System.Net;
using System.Net.Sockets;

namespace Kestrun;

/// <summary>The reason why a connection has failed.</summary>
public sealed record NetError(Exception Exception);

/// <summary>Handles the failure of a connection. It is called on a thread of the thread pool.</summary>
public delegate void OnNetErrorEvent(NetError error);

/// <summary>
/// Handles a received line or the payload of a frame. The array isn't reused, so the handler may keep it.
/// </summary>
public delegate void OnRecvDataEvent(byte[] data);

/// <summary>
/// A TCP connection that is used only once. The login server sends lines of text. The logic server sends frames. A
/// frame consists of two bytes with the length of the payload (the high byte first), and the payload.
/// </summary>
public sealed class KxConnection(bool bLogin)
{
    public const int FRAME_HEAD_SIZE = LogicPacket.FRAME_HEAD_SIZE;
    public const int MAX_BUFFER_SIZE = 65535;
    /// <summary>The maximum time that <see cref="Connect"/> waits, in milliseconds.</summary>
    public const int MAX_CONNECT_TIME = 10000;

    private const byte LINE_END = (byte)'\n';

    private readonly bool mLoginSvr = bLogin;
    /// <summary>Prevents the connection from being established and closed at the same time.</summary>
    private readonly Lock mConnectLock = new();
    private readonly byte[] mSendBuffer = new byte[MAX_BUFFER_SIZE];
    /// <summary>Received data that isn't complete yet. Only the receiving task uses this buffer and its size.</summary>
    private readonly byte[] mRecvBuffer = new byte[MAX_BUFFER_SIZE];
    private int mRecvSize;
    private Socket? mSocket;
    private SocketWriter? mWriter;
    private volatile bool mIsConnectSucc;
    private volatile bool mIsClosed;

    public event OnNetErrorEvent? onNetErrorEvent;
    public event OnRecvDataEvent? onRecvDataEvent;

    /// <summary>
    /// Returns whether the connection is established. Returns false as soon as the connection has failed.
    /// </summary>
    public bool IsConnected() => mIsConnectSucc;

    /// <summary>
    /// Connects to a server. Waits until the attempt has succeeded or failed, or until another thread closes the
    /// connection.
    /// </summary>
    /// <param name="str">A host name or an address; "&amp;&amp;ipv6" after an address marks it as IPv6.</param>
    public bool Connect(string str, int port)
    {
        if (mSocket is not null)
            return false;
        try
        {
            CompatibilityIP.GetIpType(
                str, port.ToString(CultureInfo.InvariantCulture), out string host, out AddressFamily family);
            mSocket = new Socket(family, SocketType.Stream, ProtocolType.Tcp)
            {
                ReceiveBufferSize = MAX_BUFFER_SIZE,
                NoDelay = true,
            };
            if (family == AddressFamily.InterNetworkV6)
                LogHelper.Info("check network is ipv6...");
            bool isInTime = StartConnecting(mSocket, host, port).Wait(MAX_CONNECT_TIME);
            if (!isInTime)
            {
                Disconnect();
                return false;
            }

            lock (mConnectLock)
            {
                if (mIsClosed)
                {
                    mSocket.Dispose();
                    return false;
                }

                mWriter = new SocketWriter(mSocket, ReportFailure);
                mIsConnectSucc = true;
            }

            _ = Task.Run(() => ReceiveUntilClosed(mSocket));
            return true;
        }
        catch (Exception e)
        {
            // Waiting for a task hides the reason of its failure in an AggregateException.
            Exception? reason = (e as AggregateException)?.InnerException;
            ReportFailure(reason ?? e);
            return false;
        }
    }

    /// <summary>
    /// Sends a whole message without blocking. The logic server receives it as a frame, the login server without
    /// changes.
    /// </summary>
    public void Send(byte[] buff, int length)
    {
        Encode(buff, length, out int size, bHeader: !mLoginSvr);
        if (size == 0 || !mIsConnectSucc)
            return;
        try
        {
            mWriter!.Send(mSendBuffer.AsSpan(0, size));
        }
        catch (Exception e)
        {
            ReportFailure(e);
        }
    }

    /// <summary>Copies a message to the send buffer.</summary>
    /// <param name="nSize">The number of bytes to send; 0 if the message is too long.</param>
    /// <param name="bHeader">True to write the message's length before it.</param>
    public void Encode(byte[] buff, int length, out int nSize, bool bHeader)
    {
        nSize = 0;
        int head = bHeader ? FRAME_HEAD_SIZE : 0;
        if (length + head >= MAX_BUFFER_SIZE)
        {
            LogHelper.Error($"encode data too long:{length}");
            return;
        }

        if (bHeader)
            LogicPacket.WriteLength(mSendBuffer, length);
        buff.AsSpan(0, length).CopyTo(mSendBuffer.AsSpan(head));
        nSize = head + length;
    }

    /// <summary>Closes the connection. A closed connection raises no events.</summary>
    public void Disconnect()
    {
        lock (mConnectLock)
        {
            mIsClosed = true;
            mIsConnectSucc = false;
            mSocket?.Dispose();
        }

        onNetErrorEvent = null;
        onRecvDataEvent = null;
    }

    private static Task StartConnecting(Socket socket, string host, int port)
    {
        if (IPAddress.TryParse(host, out IPAddress? address))
            return socket.ConnectAsync(address, port);
        return socket.ConnectAsync(host, port);
    }

    private async Task ReceiveUntilClosed(Socket socket)
    {
        try
        {
            while (!mIsClosed)
            {
                // A full buffer means that the frame is too long, or that the line has no end.
                if (mRecvSize == MAX_BUFFER_SIZE)
                    throw new InvalidDataException($"the server's message is longer than {MAX_BUFFER_SIZE} bytes");

                int count = await socket.ReceiveAsync(mRecvBuffer.AsMemory(mRecvSize)).ConfigureAwait(false);
                if (count == 0)
                    throw new EndOfStreamException("the server has closed the connection");
                mRecvSize += count;

                // The logic server sends frames, and the login server sends lines.
                if (!mLoginSvr)
                    DecodeByHeader(ref mRecvSize);
                else if (mRecvBuffer[mRecvSize - 1] == LINE_END)
                {
                    DispatchData(mRecvSize, offset: 0);
                    mRecvSize = 0;
                }
            }
        }
        catch (Exception e)
        {
            ReportFailure(e);
        }
    }

    /// <summary>Passes on all complete frames and keeps the rest in the buffer.</summary>
    private void DecodeByHeader(ref int recvSize)
    {
        if (recvSize <= FRAME_HEAD_SIZE)
        {
            // Keep these bytes, because the rest of the frame arrives later. The connection still works, although this
            // is logged as an error.
            LogHelper.Error($"decode data too short:{recvSize}");
            return;
        }

        int offset = 0;
        while (recvSize - offset > FRAME_HEAD_SIZE)
        {
            int length = LogicPacket.ReadLength(mRecvBuffer.AsSpan(offset));
            if (recvSize - offset < FRAME_HEAD_SIZE + length)
                break;
            DispatchData(length, offset + FRAME_HEAD_SIZE);
            offset += FRAME_HEAD_SIZE + length;
        }

        recvSize -= offset;
        mRecvBuffer.AsSpan(offset, recvSize).CopyTo(mRecvBuffer);
    }

    private void DispatchData(int recvSize, int offset) =>
        onRecvDataEvent?.Invoke(mRecvBuffer.AsSpan(offset, recvSize).ToArray());

    private void ReportFailure(Exception exception)
    {
        mIsConnectSucc = false;
        if (!mIsClosed)
            onNetErrorEvent?.Invoke(new NetError(exception));
    }
}
