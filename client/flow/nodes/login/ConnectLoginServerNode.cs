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
    /// Called regularly until the step ends. Returns FAILED if the login has failed, and WAITING otherwise. When the server
    /// accepts the login, <see cref="ConnectSuccess"/> ends the step. Only offline play, which has no login server, succeeds
    /// here.
    /// </summary>
    public override CheckNodeState Check()
    {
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
