namespace Kestrun.Node;

/// <summary>
/// Logs the role in, after creating it if there is none of its name. A refusal leaves the player where he is.
/// </summary>
public sealed class CheckCreateRoleNode() : PNode(NodeDefine.CheckCreateRole)
{
    public override void Enter()
    {
        events.Listen(KxEventType.OnEnterGameError, OnEnterGameError);
        if (LeaveIfLost())
            return;
        // Another role is in the game.
        if (GlobalContext.appMgr.isPlaying)
            GlobalContext.flowManager.LogoutFlow();
        GlobalContext.loginManager.EnterGame();
    }

    public override void Excute()
    {
        if (GlobalContext.loginManager.isLogicLogined)
            Done();
        else
            LeaveIfLost();
    }

    /// <summary>Nothing comes any more over a connection that has broken.</summary>
    private static bool LeaveIfLost()
    {
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager.IsConnected())
            return false;
        GlobalContext.appMgr.Relogin(true);
        return true;
    }

    private void OnEnterGameError(long code)
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.EnterGame);
    }
}
