namespace Kestrun.Node;

public sealed class ConnectLoginServerSuccessNode() : PNode(NodeDefine.ConnectLoginServerSuccess)
{
    public override void Excute() => Done();
}
