namespace Kestrun.Node;

/// <summary>
/// A step that does nothing. <see cref="CennectLogicServerNode"/> must have a child that it starts after a success.
/// </summary>
public sealed class CennectLogicServerSuccessEmptyNode() : PNode(NodeDefine.CennectLogicServerSuccessEmpty)
{
    public override void Excute() => Done();
}
