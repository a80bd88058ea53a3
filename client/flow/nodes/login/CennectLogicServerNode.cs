namespace Kestrun.Node;

/// <summary>Takes the session to the logic server, which answers with the player's roles.</summary>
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

    /// <summary>The server won't name the roles. The scripts have heard why, and the player can log in anew.</summary>
    private static void OnRefused(long code)
    {
        GlobalContext.loginManager.DoClean();
        GlobalContext.networkManager.Disconnect();
        EventDispatcher dispatcher = GlobalContext.eventDispatcher;
        dispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        dispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.LoginGame);
        // Who takes up a lost session has nobody to hear it, and goes back to the login.
        dispatcher.Execute(KxEventType.OnReconnectIsSuccess, 0, false);
    }
}
