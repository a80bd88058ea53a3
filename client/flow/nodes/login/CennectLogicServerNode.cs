namespace Kestrun.Node;

/// <summary>Takes the session to the logic server, which answers with the player's roles.</summary>
public sealed class CennectLogicServerNode : ConnectNode
{
    public CennectLogicServerNode() : base(NodeDefine.CennectLogicServer)
    {
        AddNode(NodeDefine.CennectLogicServerSuccessEmpty);
        AddNode(NodeDefine.CennectLogicServerFailed);
    }

    public override CheckNodeState Check() =>
        GlobalContext.loginManager.isRolesFetched ? CheckNodeState.SUCCESS : base.Check();

    protected override void Connect() => ConnectHelper.ConnectLogic();
}
