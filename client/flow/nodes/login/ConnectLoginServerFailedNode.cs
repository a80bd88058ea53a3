using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>
/// Ends a failed login and sends the reason to the scripts. If the device has no network, this step asks the player to
/// restore the connection instead, and then starts the login again.
/// </summary>
public sealed class ConnectLoginServerFailedNode() : PNode(NodeDefine.ConnectLoginServerFailed)
{
    public override void Excute()
    {
        if (TryBeginWork())
            RunWork(ReStartLogin());
    }

    private static IEnumerator ReStartLogin()
    {
        // After a failed login, the login manager has an error code in place of the session's ID ("subid"). Remove it,
        // because otherwise the next login would fail at once.
        int code = GlobalContext.loginManager.subid;
        GlobalContext.loginManager.subid = 0;
        bool isNetworkMissing = App.Reachability == Reachability.None && !GlobalContext.appMgr.isReconnecting;
        if (isNetworkMissing)
        {
            yield return CommonHelper.WaitForRetry(
                GlobalContext.langManager.GetText(MessageCode.ERROR_COMMON_NETWORK_NOT_REACHABLE));
        }

        EventDispatcher dispatcher = GlobalContext.eventDispatcher;
        // This event ends all steps, also this one, and stops this coroutine. But a stopped coroutine still runs until
        // its next "yield return", so the following lines are executed.
        dispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        dispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.LoginGame);
        if (isNetworkMissing)
        {
            StartNode(NodeDefine.LoginGame);
            yield break;
        }
        // With a network, or during a reconnect, report the failure instead of starting the login again.
        dispatcher.Execute(KxEventType.OnReconnectIsSuccess, 0, false);
        dispatcher.Execute(KxEventType.OnConnectInfo, code);
    }
}
