namespace Kestrun.Node;

/// <summary>The login chain, from the login window to the role window. The scripts start it.</summary>
public sealed class LoginGameNode : RootNode
{
    public LoginGameNode() : base(NodeDefine.LoginGame)
    {
        AddNode(NodeDefine.ConnectLoginServer);
        AddNode(NodeDefine.CennectLogicServer);
        AddNode(NodeDefine.EnterRole);
    }
}
