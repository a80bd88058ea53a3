using Engine;

namespace Kestrun.Node;

/// <summary>Logs in the player's role again during a reconnect.</summary>
public sealed class CennectLogicServerSuccessNode() : PNode(NodeDefine.CennectLogicServerSuccess)
{
    /// <summary>Seconds that the login of the role may take.</summary>
    private const int OVER_TIME = 10;

    private double mLastTime;

    public override void Excute()
    {
        bool isLost = GlobalConstant.IS_NETWORK && !GlobalContext.networkManager.IsConnected();
        if (isLost)
        {
            GlobalContext.appMgr.Relogin(bReset: false);
            return;
        }

        if (TryBeginWork())
        {
            mLastTime = Time.RealNow;
            GlobalContext.loginManager.EnterGame();
        }

        if (GlobalContext.loginManager.isLogicLogined)
        {
            // The reconnect was successful, so the scene can continue.
            GlobalContext.eventDispatcher.Execute(KxEventType.OnReconnectIsSuccess, 0, true);
            Done();
        }
        else if (ConnectHelper.IsTimeOut(mLastTime, OVER_TIME))
            GlobalContext.appMgr.Relogin(bReset: false);
    }
}
