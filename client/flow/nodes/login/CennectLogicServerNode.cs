namespace Kestrun.Node;

/// <summary>
/// Connects to the logic server with the session from the login server, and waits for the list of the player's roles.
/// </summary>
public sealed class CennectLogicServerNode : ConnectNode
{
    public CennectLogicServerNode() : base(NodeDefine.CennectLogicServer)
    {
        AddNode(NodeDefine.CennectLogicServerSuccessEmpty);
        AddNode(NodeDefine.CennectLogicServerFailed);
    }

    public override void Enter()
    {
        base.Enter();
        events.Listen(KxEventType.OnEnterGameError, OnRefused);
    }

    public override CheckNodeState Check() =>
        GlobalContext.loginManager.isRolesFetched ? CheckNodeState.SUCCESS : base.Check();

    protected override void Connect() => ConnectHelper.ConnectLogic();

    /// <summary>
    /// Called if the server refuses to send the roles. The scripts show the reason, and the player can log in again.
    /// </summary>
    private static void OnRefused(long code)
    {
        GlobalContext.loginManager.DoClean();
        GlobalContext.networkManager.Disconnect();
        EventDispatcher dispatcher = GlobalContext.eventDispatcher;
        dispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        dispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.LoginGame);
        // During a reconnect, no window is open that could show the reason. This event ends the reconnect and starts
        // another login.
        dispatcher.Execute(KxEventType.OnReconnectIsSuccess, 0, false);
    }
}
