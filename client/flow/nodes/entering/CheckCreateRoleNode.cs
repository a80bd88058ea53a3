namespace Kestrun.Node;

/// <summary>
/// Logs the role in, after creating it if there is none of its name. A refusal leaves the player where he is.
/// </summary>
public sealed class CheckCreateRoleNode() : PNode(NodeDefine.CheckCreateRole)
{
    public override void Enter()
    {
        events.Listen(KxEventType.OnEnterGameError, OnEnterGameError);
        if (GlobalConstant.IS_NETWORK && !GlobalContext.networkManager.IsConnected())
        {
            GlobalContext.appMgr.Relogin(true);
            return;
        }
        // Another role is in the game.
        if (GlobalContext.currContextType == GlobalContext.ContextType.Game)
            GlobalContext.flowManager.LogoutFlow();
        GlobalContext.loginManager.EnterGame();
    }

    public override void Excute()
    {
        if (GlobalContext.loginManager.isLogicLogined)
            Done();
    }

    private void OnEnterGameError(long code)
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.EnterGame);
    }
}
