using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>
/// Ends a login that failed, and tells the scripts why. Where there is no network at all, it asks the player to see to
/// that and begins again.
/// </summary>
public sealed class ConnectLoginServerFailedNode() : PNode(NodeDefine.ConnectLoginServerFailed)
{
    public override void Excute()
    {
        if (TryLock())
            Work(ReStartLogin());
    }

    private static IEnumerator ReStartLogin()
    {
        // Left there, a refusal would end the next try before it began.
        int code = GlobalContext.loginManager.subid;
        GlobalContext.loginManager.subid = 0;
        bool isAgain = App.Reachability == Reachability.None && !GlobalContext.appMgr.isReconnecting;
        if (isAgain)
        {
            yield return CommonHelper.WaitForRetry(
                GlobalContext.langManager.GetText(MessageCode.ERROR_COMMON_NETWORK_NOT_REACHABLE));
        }

        EventDispatcher dispatcher = GlobalContext.eventDispatcher;
        // This ends the step too, but not what is left of this routine, since that doesn't wait any more.
        dispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        dispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.LoginGame);
        if (isAgain)
        {
            Start(NodeDefine.LoginGame);
            yield break;
        }
        dispatcher.Execute(KxEventType.OnReconnectIsSuccess, 0, false);
        dispatcher.Execute(KxEventType.OnConnectInfo, code);
    }
}
