namespace Kestrun.Node;

/// <summary>
/// Logs in the chosen role, and creates it first if the account has no role of this name. If the server refuses, the
/// player stays in the role window.
/// </summary>
public sealed class CheckCreateRoleNode() : PNode(NodeDefine.CheckCreateRole)
{
    public override void Enter()
    {
        events.Listen(KxEventType.OnEnterGameError, OnEnterGameError);
        bool isDisconnected = ReloginIfDisconnected();
        if (isDisconnected)
            return;

        // Another role may still be in the game, and must leave it first.
        if (GlobalContext.appMgr.isPlaying)
            GlobalContext.flowManager.LogoutFlow();
        GlobalContext.loginManager.EnterGame();
    }

    public override void Excute()
    {
        if (GlobalContext.loginManager.isLogicLogined)
            Done();
        else
            ReloginIfDisconnected();
    }

    /// <summary>Starts another login if the connection was lost, because no reply will arrive.</summary>
    /// <returns>True if the connection was lost.</returns>
    private static bool ReloginIfDisconnected()
    {
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager.IsConnected())
            return false;
        GlobalContext.appMgr.Relogin(bReset: true);
        return true;
    }

    private void OnEnterGameError(long code)
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.EnterGame);
    }
}
