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
    /// Returns whether the login is still running or has failed. This method doesn't notice a successful login:
    /// <see cref="ConnectSuccess"/> ends the step then.
    /// </summary>
    public override CheckNodeState Check()
    {
        // In offline play there is nothing to wait for.
        if (!GlobalConstant.IS_NETWORK)
            return CheckNodeState.SUCCESS;
        // If the server has refused the login, this ID contains an error code, which is negative.
        bool isRefused = GlobalContext.loginManager.subid < 0;
        return isRefused ? CheckNodeState.FAILED : base.Check();
    }

    protected override void Connect() => ConnectHelper.ConnectLogin();

    private void ConnectSuccess(long subid)
    {
        if (subid > 0)
            FinishCheck(CheckNodeState.SUCCESS);
    }
}
