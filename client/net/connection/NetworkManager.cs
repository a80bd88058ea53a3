using Engine;

namespace Kestrun.Game;

/// <summary>Manages the one connection to a server, and passes received data to the main thread.</summary>
public sealed partial class NetworkManager : KxSingleton<NetworkManager>
{
    /// <summary>
    /// Limits the messages that one call of <see cref="RecvData"/> handles. The next call handles the rest.
    /// </summary>
    private const int MAX_PACKET_FRAME = 500;
    private const float RECEIVE_PERIOD = 0.005f;
    /// <summary>
    /// The maximum size of received data that waits for the main thread, in bytes. A normal server never reaches it.
    /// </summary>
    private const int MAX_WAITING_BYTES = 4 * 1024 * 1024;
    /// <summary>
    /// The number of bytes that is added to the length of each waiting message. So empty messages also count towards
    /// <see cref="MAX_WAITING_BYTES"/>.
    /// </summary>
    private const int MESSAGE_OVERHEAD = 64;

    private readonly Lock mDataQueueLock = new();
    private readonly Queue<byte[]> mDataQueue = new();
    private int mWaitingBytes;
    private KxConnection? mConnection;
    private OnRecvDataEvent? mOnRecvDataEvent;
    /// <summary>
    /// Called on the main thread after the current connection was established; null if there is nothing to call.
    /// </summary>
    private Action? mOnOpened;

    /// <summary>
    /// Starts the timers that receive data and check the connection. Offline play starts them, too, because the next
    /// login may be online.
    /// </summary>
    public override void Init()
    {
        CallRepeatedly(0, RECEIVE_PERIOD, RecvData);
        StartConnectionChecks();
    }

    public override void Uninit() => Disconnect();

    /// <summary>
    /// Closes the current connection and opens a new one. Waits until the new connection is established or has failed.
    /// </summary>
    /// <param name="callback">Receives the data of this connection, on the main thread.</param>
    [Given] public bool Connect(string ip, int port, OnRecvDataEvent callback, bool bLogin) =>
        PrepareConnection(callback, bLogin).Connect(ip, port);

    /// <summary>
    /// Opens a new connection like <see cref="Connect"/>, but without waiting, which could block the game for seconds.
    /// </summary>
    /// <param name="opened">Called on the main thread once the connection is established. Not called if that fails.</param>
    public void ConnectInBackground(string ip, int port, OnRecvDataEvent callback, bool bLogin, Action? opened = null)
    {
        KxConnection connection = PrepareConnection(callback, bLogin);
        Task.Run(() =>
        {
            bool isConnected = connection.Connect(ip, port);
            if (!isConnected)
                return;
            lock (mDataQueueLock)
            {
                if (connection == mConnection)
                    mOnOpened = opened;
            }
        });
    }

    /// <summary>
    /// Sends data to the server. Does nothing without a connection. Code that waits for a reply must have its own time
    /// limit.
    /// </summary>
    /// <param name="length">The number of bytes; 0 for the whole array.</param>
    public void Send(byte[] buffData, int length)
    {
        if (IsConnected())
            mConnection!.Send(buffData, length == 0 ? buffData.Length : length);
    }

    public bool IsConnected() => mConnection is not null && mConnection.IsConnected();

    /// <summary>
    /// Returns whether the last connection was lost or refused. An attempt that only takes too long doesn't count as a
    /// failure.
    /// </summary>
    public bool HasConnectionFailed() => !mConnectState;

    /// <summary>
    /// Closes the connection. Received data that wasn't handled yet is dropped, because the next connection has another
    /// handler.
    /// </summary>
    public void Disconnect()
    {
        mConnection?.Disconnect();
        lock (mDataQueueLock)
        {
            mConnection = null;
            mOnOpened = null;
            mDataQueue.Clear();
            mWaitingBytes = 0;
        }
    }

    public override void DoClean()
    {
        ResetConnectionChecks();
        mNetworkReachable = GetReachability();
        mPauseTime = 0;
        mOverTime = false;
        Disconnect();
    }

    private KxConnection PrepareConnection(OnRecvDataEvent callback, bool bLogin)
    {
        Disconnect();
        // Reset the checks, so that failures of earlier connections don't count for the new one.
        ResetConnectionChecks();
        var connection = new KxConnection(bLogin);
        connection.onNetErrorEvent += error => OnNetErrorEvent(connection, error);
        connection.onRecvDataEvent += data => OnRecvDataEvent(connection, data);
        lock (mDataQueueLock)
        {
            mConnection = connection;
            mOnRecvDataEvent = callback;
        }

        return connection;
    }

    private void OnRecvDataEvent(KxConnection source, byte[] data)
    {
        lock (mDataQueueLock)
        {
            if (source != mConnection)
                return;
            // The connection treats this exception as a failure and stops reading.
            if (mWaitingBytes > MAX_WAITING_BYTES)
                throw new InvalidDataException("the server sends more than the client can handle");
            mDataQueue.Enqueue(data);
            mWaitingBytes += data.Length + MESSAGE_OVERHEAD;
        }
    }

    /// <summary>Passes received data to its handler. A timer calls this in each frame.</summary>
    public void RecvData()
    {
        Action? opened;
        lock (mDataQueueLock)
        {
            opened = mOnOpened;
            mOnOpened = null;
        }

        opened?.Invoke();

        // The messages are counted from 0, so this handles one more than the constant says.
        for (int i = 0; i <= MAX_PACKET_FRAME; i++)
        {
            byte[]? data;
            lock (mDataQueueLock)
            {
                if (!mDataQueue.TryDequeue(out data))
                    return;
                mWaitingBytes -= data.Length + MESSAGE_OVERHEAD;
            }

            mOnRecvDataEvent!(data);
        }
    }
}
