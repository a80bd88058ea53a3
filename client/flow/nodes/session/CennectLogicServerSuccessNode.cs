using Engine;

namespace Kestrun.Node;

/// <summary>Logs the player's role in again.</summary>
public sealed class CennectLogicServerSuccessNode() : PNode(NodeDefine.CennectLogicServerSuccess)
{
    /// <summary>Seconds.</summary>
    private const int OVER_TIME = 10;

    private double mLastTime;

    public override void Excute()
    {
        if (TryLock())
        {
            mLastTime = Time.RealNow;
            if (GlobalConstant.IS_NETWORK && !GlobalContext.networkManager.IsConnected())
            {
                GlobalContext.appMgr.Relogin(false);
                return;
            }
            GlobalContext.loginManager.EnterGame();
        }
        if (GlobalContext.loginManager.isLogicLogined)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnReconnectIsSuccess, 0, true);
            Done();
        }
        else if (ConnectHelper.IsTimeOut(mLastTime, OVER_TIME))
            GlobalContext.appMgr.Relogin(false);
    }
}
