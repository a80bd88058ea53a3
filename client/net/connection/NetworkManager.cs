using Engine;

namespace Kestrun.Game;

/// <summary>Holds the one connection to a server, and brings what arrives to the main thread.</summary>
public sealed partial class NetworkManager : KxSingleton<NetworkManager>
{
    /// <summary>A burst of messages is spread over several runs.</summary>
    private const int MAX_PACKET_FRAME = 500;
    private const float RECEIVE_PERIOD = 0.005f;
    /// <summary>Bytes that may wait for the main thread. A server that answers requests never comes near.</summary>
    private const int MOST_WAITING = 4 * 1024 * 1024;
    /// <summary>Bytes that a message takes besides its own, so that empty ones count too.</summary>
    private const int OVERHEAD = 64;

    private readonly Lock mDataQueueLock = new();
    private readonly Queue<byte[]> mDataQueue = new();
    private int mWaitingLength;
    private KxConnection? mConnection;
    private OnRecvDataEvent? mOnRecvDataEvent;
    /// <summary>To be called now that the current connection stands.</summary>
    private Action? mOnOpened;

    /// <summary>Also for who plays alone: his next login may be another.</summary>
    public override void Init()
    {
        Every(0, RECEIVE_PERIOD, RecvData);
        StartChecks();
    }

    public override void Uninit() => Disconnect();

    /// <summary>Ends the current connection and waits for a new one.</summary>
    /// <param name="callback">Gets all that this connection receives, on the main thread.</param>
    [Given] public bool Connect(string ip, int port, OnRecvDataEvent callback, bool bLogin) =>
        Prepare(callback, bLogin).Connect(ip, port);

    /// <summary>The same without the wait, which may be long where nobody answers: the frames go on.</summary>
    /// <param name="opened">Called on the main thread as soon as the connection stands; never, if it doesn't.</param>
    public void Open(string ip, int port, OnRecvDataEvent callback, bool bLogin, Action? opened = null)
    {
        KxConnection connection = Prepare(callback, bLogin);
        Task.Run(() =>
        {
            if (!connection.Connect(ip, port))
                return;
            lock (mDataQueueLock)
            {
                if (connection == mConnection)
                    mOnOpened = opened;
            }
        });
    }

    /// <summary>Without a connection nothing is sent, and nobody told: who waits for a reply has a time-out.</summary>
    /// <param name="length">0 for all.</param>
    public void Send(byte[] buffData, int length)
    {
        if (IsConnected())
            mConnection!.Send(buffData, length == 0 ? buffData.Length : length);
    }

    public bool IsConnected() => mConnection is not null && mConnection.IsConnected();

    /// <summary>The connection that was asked for last has broken off, or won't come about.</summary>
    public bool HasFailed() => !mConnectState;

    /// <summary>
    /// Ends the connection. What it had still received is dropped: the next reader couldn't make sense of it.
    /// </summary>
    public void Disconnect()
    {
        mConnection?.Disconnect();
        lock (mDataQueueLock)
        {
            mConnection = null;
            mOnOpened = null;
            mDataQueue.Clear();
            mWaitingLength = 0;
        }
    }

    public override void DoClean()
    {
        ResetChecks();
        mNetworkReachable = Reachable();
        mPauseTime = 0;
        mOverTime = false;
        Disconnect();
    }

    private KxConnection Prepare(OnRecvDataEvent callback, bool bLogin)
    {
        Disconnect();
        // What became of earlier attempts says nothing about this one.
        ResetChecks();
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
            // The connection takes this for a failure, and reads no more.
            if (mWaitingLength > MOST_WAITING)
                throw new InvalidDataException("the server sends more than anybody can read");
            mDataQueue.Enqueue(data);
            mWaitingLength += data.Length + OVERHEAD;
        }
    }

    /// <summary>Hands on what has arrived. That happens by itself in each frame.</summary>
    public void RecvData()
    {
        Action? opened;
        lock (mDataQueueLock)
            (opened, mOnOpened) = (mOnOpened, null);
        opened?.Invoke();

        for (int i = 0; i <= MAX_PACKET_FRAME; i++)
        {
            byte[]? data;
            lock (mDataQueueLock)
            {
                if (!mDataQueue.TryDequeue(out data))
                    return;
                mWaitingLength -= data.Length + OVERHEAD;
            }

            mOnRecvDataEvent!(data);
        }
    }
}
