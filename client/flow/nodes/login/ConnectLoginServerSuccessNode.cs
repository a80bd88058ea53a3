namespace Kestrun.Node;

/// <summary>
/// A step that does nothing. <see cref="ConnectLoginServerNode"/> must have a child that it starts after a success.
/// </summary>
public sealed class ConnectLoginServerSuccessNode() : PNode(NodeDefine.ConnectLoginServerSuccess)
{
    public override void Excute() => Done();
}
