using Engine;

namespace Kestrun.Node;

/// <summary>
/// Connects to a server and waits for it to accept the player. A connection that doesn't come about is tried again. One
/// that is up may take its time, but a server that says nothing more must not hold the player for ever.
/// </summary>
public abstract class ConnectNode(string name) : CNode(name)
{
    private const int TRY_CONNECT_COUNT = 2;
    /// <summary>Seconds for each try.</summary>
    private const int OVER_TIME = 5;
    /// <summary>The same where nobody is at the address. Who takes up a lost session gives the server time to come back.</summary>
    private const int PAUSE = 1;

    private double mLastTime;
    private double mConnectTime;
    private int nTryCount;

    public override void Excute()
    {
        nTryCount = 0;
        Try();
    }

    public override CheckNodeState Check()
    {
        if (ConnectHelper.IsTimeOut(mConnectTime, FlowController.OVER_TIME))
        {
            // An answer that comes now would be taken for one to the next try.
            GlobalContext.networkManager.Disconnect();
            return CheckNodeState.FAILED;
        }
        bool isHopeless = GlobalContext.networkManager.HasFailed() && !GlobalContext.appMgr.isReconnecting;
        if (!ConnectHelper.IsTimeOut(mLastTime, isHopeless ? PAUSE : OVER_TIME))
            return CheckNodeState.WAITING;
        if (GlobalContext.networkManager.IsConnected())
            mLastTime = Time.RealNow;
        else
        {
            Try();
            nTryCount++;
        }
        if (nTryCount < TRY_CONNECT_COUNT)
            return CheckNodeState.WAITING;
        nTryCount = 0;
        return CheckNodeState.FAILED;
    }

    protected abstract void Connect();

    private void Try()
    {
        Connect();
        mLastTime = mConnectTime = Time.RealNow;
    }
}
