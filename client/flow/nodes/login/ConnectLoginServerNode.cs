namespace Kestrun.Node;

/// <summary>Logs the player in to the login server.</summary>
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

    /// <summary>
    /// Returns whether the login has failed. A success is reported by an event instead. In offline play the login
    /// succeeds at once.
    /// </summary>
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
            FinishCheck(CheckNodeState.SUCCESS);
    }
}
