using System.Globalization;
using System.Net;
using System.Net.Sockets;

namespace Kestrun;

/// <summary>Why a connection failed.</summary>
public sealed record NetError(Exception Exception);

/// <summary>Hears of a connection's failure, on a thread of the pool.</summary>
public delegate void OnNetErrorEvent(NetError error);

/// <summary>Takes a line or a frame's payload and keeps it, on a thread of the pool.</summary>
public delegate void OnRecvDataEvent(byte[] data);

/// <summary>
/// One TCP connection, used once. The login server speaks in lines; the logic server in frames, whose payloads follow
/// their length in two bytes, the high one first.
/// </summary>
public sealed class KxConnection(bool bLogin)
{
    public const int FRAME_HEAD_SIZE = LogicPacket.FRAME_HEAD_SIZE;
    public const int MAX_BUFFER_SIZE = 65535;
    /// <summary>Milliseconds for which the caller waits.</summary>
    public const int MAX_CONNECT_TIME = 10000;

    private const byte LINE_END = (byte)'\n';

    private readonly bool mLoginSvr = bLogin;
    /// <summary>Lets a connection that has just come about and its end exclude each other.</summary>
    private readonly Lock mConnectLock = new();
    private readonly byte[] mSendBuffer = new byte[MAX_BUFFER_SIZE];
    /// <summary>Of the receiving side alone, like its size.</summary>
    private readonly byte[] mRecvBuffer = new byte[MAX_BUFFER_SIZE];
    private int mRecvSize;
    private Socket? mSocket;
    private SocketWriter? mWriter;
    private volatile bool mIsConnectSucc;
    private volatile bool mIsClosed;

    public event OnNetErrorEvent? onNetErrorEvent;
    public event OnRecvDataEvent? onRecvDataEvent;

    /// <summary>False from the moment in which a failure shows.</summary>
    public bool IsConnected() => mIsConnectSucc;

    /// <summary>Waits until the connection stands or has failed, or was given up from another thread.</summary>
    /// <param name="str">A host name, an address, or an address marked as one of IPv6.</param>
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
            if (!Start(mSocket, host, port).Wait(MAX_CONNECT_TIME))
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

                mWriter = new SocketWriter(mSocket, Fail);
                mIsConnectSucc = true;
            }

            _ = Task.Run(() => Receive(mSocket));
            return true;
        }
        catch (Exception e)
        {
            Fail(e is AggregateException { InnerException: { } inner } ? inner : e);
            return false;
        }
    }

    /// <summary>
    /// Sends a message whole: as a frame to the logic server, as it is to the login server. Never waits for either.
    /// </summary>
    public void Send(byte[] buff, int length)
    {
        Encode(buff, length, out int size, !mLoginSvr);
        if (size == 0 || !mIsConnectSucc)
            return;
        try
        {
            mWriter!.Send(mSendBuffer.AsSpan(0, size));
        }
        catch (Exception e)
        {
            Fail(e);
        }
    }

    /// <param name="nSize">The bytes to send; 0 when the message is too long.</param>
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

    /// <summary>Ends the connection for good; nobody hears of it any more.</summary>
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

    private static Task Start(Socket socket, string host, int port) => IPAddress.TryParse(host, out IPAddress? address)
        ? socket.ConnectAsync(address, port)
        : socket.ConnectAsync(host, port);

    private async Task Receive(Socket socket)
    {
        try
        {
            while (!mIsClosed)
            {
                // A full buffer means a frame that can't fit or a line that doesn't end.
                if (mRecvSize == MAX_BUFFER_SIZE)
                    throw new InvalidDataException($"the server's message is longer than {MAX_BUFFER_SIZE} bytes");
                int count = await socket.ReceiveAsync(mRecvBuffer.AsMemory(mRecvSize)).ConfigureAwait(false);
                if (count == 0)
                    throw new EndOfStreamException("the server has closed the connection");
                mRecvSize += count;
                if (!mLoginSvr)
                    DecodeByHeader(ref mRecvSize);
                else if (mRecvBuffer[mRecvSize - 1] == LINE_END)
                {
                    DispatchData(mRecvSize, 0);
                    mRecvSize = 0;
                }
            }
        }
        catch (Exception e)
        {
            Fail(e);
        }
    }

    /// <summary>Hands on every complete frame and keeps the rest.</summary>
    private void DecodeByHeader(ref int recvSize)
    {
        if (recvSize <= FRAME_HEAD_SIZE)
        {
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

    private void Fail(Exception exception)
    {
        mIsConnectSucc = false;
        if (!mIsClosed)
            onNetErrorEvent?.Invoke(new NetError(exception));
    }
}
