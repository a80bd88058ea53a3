using Engine;

namespace Kestrun.Game;

/// <content>Checks during the game whether the connection still works.</content>
public partial class NetworkManager
{
    /// <summary>The number of failed checks that are tolerated. The next failed check closes the connection.</summary>
    private const int MAX_CHECK_COUNT = 5;
    /// <summary>Seconds between two checks.</summary>
    private const float MAX_CHECK_INTERVAL = 3;
    /// <summary>
    /// The maximum length of a pause in seconds. After a longer pause, the server has already ended the session.
    /// </summary>
    private const int MAX_PAUSE_TIME = 160;

    private Reachability mNetworkReachable;
    private int mPhysicalCheckCount;
    /// <summary>
    /// True while the player sees the wait circle, because the device has no network, or because the connection was
    /// lost when the kind of network changed.
    /// </summary>
    private bool mPhysicalChecking;
    /// <summary>
    /// False if the connection has reported a failure. Threads of the thread pool also write this field.
    /// </summary>
    private volatile bool mConnectState = true;
    private int mConnectCheckCount;
    /// <summary>True once the checks have closed the connection because of its failure.</summary>
    private bool mConnectChecking;
    /// <summary>
    /// The time at which the game was paused; 0 before the first pause. If the game continues to run while it is
    /// paused, <see cref="CheckNet"/> replaces this time with that of the last check.
    /// </summary>
    private long mPauseTime;
    /// <summary>True after a pause that was too long. Then the connection is closed and needs no further checks.</summary>
    private bool mOverTime;

    /// <summary>A function that returns the kind of network that the device has. Tests replace it.</summary>
    public Func<Reachability> GetReachability { get; set; } = () => App.Reachability;

    /// <summary>
    /// A function that returns the time in seconds, by a clock that keeps running while the device sleeps. Tests
    /// replace it.
    /// </summary>
    public Func<long> GetClockSeconds { get; set; } = TimerHelper.GetCurrSeconds;

    private void StartConnectionChecks()
    {
        mNetworkReachable = GetReachability();
        CallRepeatedly(0, MAX_CHECK_INTERVAL, CheckNet);
        events.Listen(KxEventType.OnPause, OnPause);
        events.Listen(KxEventType.OnResume, OnResume);
    }

    private void ResetConnectionChecks()
    {
        mPhysicalCheckCount = 0;
        mPhysicalChecking = false;
        mConnectState = true;
        mConnectCheckCount = 0;
        mConnectChecking = false;
    }

    private void OnNetErrorEvent(KxConnection source, NetError error)
    {
        LogHelper.Warning($"the connection ended: {error.Exception.Message}");
        // Without the lock, a failure of the old connection could be stored for a new one that is opened at this
        // moment.
        lock (mDataQueueLock)
        {
            if (source == mConnection)
                mConnectState = false;
        }
    }

    private void CheckNet()
    {
        // OnResume closes the connection after a long pause. A minimized game counts as paused, too, but it still runs,
        // and its connection still works. So each check moves the beginning of the pause to the current time. While the
        // whole device sleeps, there are no checks, and the pause becomes longer.
        bool isPauseShort = mPauseTime != 0 && GetClockSeconds() - mPauseTime < MAX_PAUSE_TIME;
        if (isPauseShort)
            mPauseTime = GetClockSeconds();

        bool needsConnection = GlobalConstant.IS_NETWORK && GlobalContext.appMgr.isPlaying && !mOverTime;
        if (!needsConnection)
            return;
        bool canCheckConnection = CheckPhysicalNet();
        if (canCheckConnection)
            CheckVirtualNet();
    }

    /// <summary>Checks whether the device has a network.</summary>
    /// <returns>
    /// True if the connection itself can be checked next. False if the kind of network has changed since the last
    /// check, and while the player waits for a missing network.
    /// </returns>
    private bool CheckPhysicalNet()
    {
        Reachability current = GetReachability();
        if (current == mNetworkReachable)
        {
            bool isStillMissing = current == Reachability.None && mPhysicalChecking;
            // The player isn't waiting for a network, so check the connection next.
            if (!isStillMissing)
                return true;
            CountFailedNetworkCheck();
            return false;
        }

        // The device has another kind of network than before, or none any more.
        mNetworkReachable = current;
        bool isDisconnected = current == Reachability.None || mConnection is not null && !mConnection.IsConnected();
        if (isDisconnected)
            CountFailedNetworkCheck();
        else if (mPhysicalChecking)
        {
            mPhysicalChecking = false;
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetChange, (long)current);
            ShowWaitCircle(isShown: false);
        }

        // The connection itself is checked the next time, if the kind of network hasn't changed again by then.
        return false;
    }

    /// <summary>Shows the wait circle while the device has no network, and closes the connection after some checks.</summary>
    private void CountFailedNetworkCheck()
    {
        if (!mPhysicalChecking)
            ShowWaitCircle(isShown: true);
        mPhysicalChecking = true;
        mPhysicalCheckCount++;
        if (mPhysicalCheckCount <= MAX_CHECK_COUNT)
            return;

        mPhysicalChecking = false;
        DropConnection();
    }

    /// <summary>Checks whether the connection itself has failed.</summary>
    private void CheckVirtualNet()
    {
        // The "virtual net" is the connection to the server, in contrast to the network of the device. Do nothing if the
        // connection has reported no failure, or if an earlier check has already closed it.
        if (mConnectState || mConnectChecking)
            return;
        // The connection has failed. Close it only after some more checks.
        mConnectCheckCount++;
        if (mConnectCheckCount <= MAX_CHECK_COUNT)
            return;

        mConnectChecking = true;
        DropConnection();
    }

    private void OnPause(object?[] args) => mPauseTime = GetClockSeconds();

    private void OnResume(object?[] args)
    {
        if (mPauseTime == 0 || !GlobalContext.appMgr.isPlaying)
            return;
        if (GetClockSeconds() - mPauseTime < MAX_PAUSE_TIME)
            return;

        mOverTime = true;
        DropConnection();
    }

    /// <summary>
    /// Closes the connection and handles it as a lost one. Called when the connection no longer works, or when it only
    /// brings invalid data.
    /// </summary>
    public void DropConnection()
    {
        Disconnect();
        ConnectHelper.ShowNetworkError();
    }

    private static void ShowWaitCircle(bool isShown) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowOrHideWaitCircle, [isShown, ""]);
}
