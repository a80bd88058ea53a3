using Engine;

namespace Kestrun.Game;

/// <content>Watches, while the player is in the game, whether the connection still serves.</content>
public partial class NetworkManager
{
    /// <summary>Bad checks that are borne; the next one counts.</summary>
    private const int MAX_CHECK_COUNT = 5;
    private const float MAX_CHECK_INTERVAL = 3;
    /// <summary>Seconds of pause after which the server has given the player up.</summary>
    private const int MAX_PAUSE_TIME = 160;

    private Reachability mNetworkReachable;
    private int mPhysicalCheckCount;
    /// <summary>The network is gone, and the player sees that we wait for it.</summary>
    private bool mPhysicalChecking;
    /// <summary>False once the connection has reported a failure. Written by the pool's threads too.</summary>
    private volatile bool mConnectState = true;
    private int mConnectCheckCount;
    private bool mConnectChecking;
    /// <summary>When the game last ran in a pause; 0 when there was none.</summary>
    private long mPauseTime;
    private bool mOverTime;

    /// <summary>How the platform's networks are asked for.</summary>
    public Func<Reachability> Reachable { get; set; } = () => App.Reachability;

    /// <summary>The seconds of a clock that also runs while the device sleeps.</summary>
    public Func<long> Clock { get; set; } = TimerHelper.GetCurrSeconds;

    private void StartChecks()
    {
        mNetworkReachable = Reachable();
        Every(0, MAX_CHECK_INTERVAL, CheckNet);
        events.Listen(KxEventType.OnPause, OnPause);
        events.Listen(KxEventType.OnResume, OnResume);
    }

    private void ResetChecks()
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
        // Under the lock, or the failure could be noted against a connection that is opened at this moment.
        lock (mDataQueueLock)
        {
            if (source == mConnection)
                mConnectState = false;
        }
    }

    private void CheckNet()
    {
        // A window that is only minimized plays on, and its connection with it, unless the machine has slept.
        if (mPauseTime != 0 && Clock() - mPauseTime < MAX_PAUSE_TIME)
            mPauseTime = Clock();
        if (GlobalConstant.IS_NETWORK && GlobalContext.appMgr.isPlaying && !mOverTime && CheckPhysicalNet())
            CheckVirtualNet();
    }

    /// <summary>Whether the network is there and has been so.</summary>
    private bool CheckPhysicalNet()
    {
        Reachability now = Reachable();
        if (now == mNetworkReachable)
        {
            if (now != Reachability.None || !mPhysicalChecking)
                return true;
            CountBadCheck();
            return false;
        }

        mNetworkReachable = now;
        if (now == Reachability.None || mConnection is not null && !mConnection.IsConnected())
            CountBadCheck();
        else if (mPhysicalChecking)
        {
            mPhysicalChecking = false;
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetChange, (long)now);
            ShowWaitCircle(false);
        }

        return false;
    }

    private void CountBadCheck()
    {
        if (!mPhysicalChecking)
            ShowWaitCircle(true);
        mPhysicalChecking = true;
        if (++mPhysicalCheckCount <= MAX_CHECK_COUNT)
            return;
        mPhysicalChecking = false;
        GiveUp();
    }

    private void CheckVirtualNet()
    {
        if (mConnectState || mConnectChecking || ++mConnectCheckCount <= MAX_CHECK_COUNT)
            return;
        mConnectChecking = true;
        GiveUp();
    }

    private void OnPause(object?[] args) => mPauseTime = Clock();

    private void OnResume(object?[] args)
    {
        if (mPauseTime == 0 || !GlobalContext.appMgr.isPlaying || Clock() - mPauseTime < MAX_PAUSE_TIME)
            return;
        mOverTime = true;
        GiveUp();
    }

    /// <summary>Ends a connection over which nothing comes any more, or only nonsense, as if it had been cut.</summary>
    public void GiveUp()
    {
        Disconnect();
        ConnectHelper.ShowNetworkError();
    }

    private static void ShowWaitCircle(bool isShown) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowOrHideWaitCircle, [isShown, ""]);
}
