using Engine;

namespace Kestrun.Node;

/// <summary>
/// The base class of steps that connect to a server and wait until it accepts the player. If no connection is
/// established, the step tries again. A connected server has more time to answer, but the step doesn't wait forever.
/// </summary>
public abstract class ConnectNode(string name) : CNode(name)
{
    /// <summary>The number of attempts without a connection after which the step fails.</summary>
    private const int MAX_ATTEMPTS = 2;
    /// <summary>Seconds from one attempt to connect to the next.</summary>
    private const int OVER_TIME = 5;
    /// <summary>
    /// Seconds from one attempt to the next if no server listens at the address. A reconnect doesn't use this shorter
    /// time, so that the server can restart meanwhile.
    /// </summary>
    private const int UNREACHABLE_OVER_TIME = 1;

    /// <summary>The time from which the current wait is measured.</summary>
    private double mLastTime;
    /// <summary>The time of the last attempt to connect.</summary>
    private double mConnectTime;
    /// <summary>The number of attempts that have ended without a connection.</summary>
    private int nTryCount;

    public override void Excute()
    {
        nTryCount = 0;
        StartAttempt();
    }

    public override CheckNodeState Check()
    {
        // The server must accept the player within this time after the last attempt to connect, even if it is connected.
        bool isServerTooSlow = ConnectHelper.IsTimeOut(mConnectTime, FlowController.OVER_TIME);
        if (isServerTooSlow)
            return DisconnectAndFail();

        // Within that time, look every few seconds whether the attempt has led to a connection.
        bool isUnreachable = GlobalContext.networkManager.HasConnectionFailed() && !GlobalContext.appMgr.isReconnecting;
        int attemptTime = isUnreachable ? UNREACHABLE_OVER_TIME : OVER_TIME;
        bool isAttemptOver = ConnectHelper.IsTimeOut(mLastTime, attemptTime);
        if (!isAttemptOver)
            return CheckNodeState.WAITING;

        if (GlobalContext.networkManager.IsConnected())
        {
            // The server only needs more time to accept the player, so don't connect again. Look again after the same
            // time.
            mLastTime = Time.RealNow;
            return CheckNodeState.WAITING;
        }

        nTryCount++;
        if (nTryCount == MAX_ATTEMPTS)
            return DisconnectAndFail();
        StartAttempt();
        return CheckNodeState.WAITING;
    }

    /// <summary>
    /// Closes the connection, even if it is only being established. Otherwise a late answer would be mistaken for the answer
    /// to the next login.
    /// </summary>
    private static CheckNodeState DisconnectAndFail()
    {
        GlobalContext.networkManager.Disconnect();
        return CheckNodeState.FAILED;
    }

    protected abstract void Connect();

    private void StartAttempt()
    {
        Connect();
        mConnectTime = Time.RealNow;
        mLastTime = mConnectTime;
    }
}
