namespace Kestrun.Node;

public sealed class CennectLogicServerSuccessEmptyNode() : PNode(NodeDefine.CennectLogicServerSuccessEmpty)
{
    public override void Excute() => Done();
}
