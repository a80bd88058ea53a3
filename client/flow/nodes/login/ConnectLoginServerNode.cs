namespace Kestrun.Node;

/// <summary>Logs in to the login server.</summary>
public sealed class ConnectLoginServerNode : ConnectNode
{
    public ConnectLoginServerNode() : base(NodeDefine.ConnectLoginServer)
    {
        AddNode(NodeDefine.ConnectLoginServerSuccess);
        AddNode(NodeDefine.ConnectLoginServerFailed);
    }

    public override void Enter()
    {
        base.Enter();
        events.Listen(KxEventType.OnLoginServerSuccess, ConnectSuccess);
    }

    /// <summary>Success comes as an event, but for those who play alone.</summary>
    public override CheckNodeState Check()
    {
        if (!GlobalConstant.IS_NETWORK)
            return CheckNodeState.SUCCESS;
        return GlobalContext.loginManager.subid < 0 ? CheckNodeState.FAILED : base.Check();
    }

    protected override void Connect() => ConnectHelper.ConnectLogin();

    private void ConnectSuccess(long subid)
    {
        if (subid > 0)
            End(CheckNodeState.SUCCESS);
    }
}
