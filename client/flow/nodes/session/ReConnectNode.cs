namespace Kestrun.Node;

/// <summary>
/// The reconnect chain: takes up a lost session again without leaving the scene. Whatever fails on the way ends in another
/// login.
/// </summary>
public sealed class ReConnectNode : SNode
{
    public ReConnectNode() : base(NodeDefine.ReConnect)
    {
        AddNode(NodeDefine.GetServerMD5);
        AddNode(NodeDefine.VersionCheck);
        AddNode(NodeDefine.ConnectLoginServer);
        AddNode(NodeDefine.CennectLogicServer);
        AddNode(NodeDefine.CennectLogicServerSuccess);
        AddNode(NodeDefine.LoadSceneConfig);
        AddNode(NodeDefine.ReEnterGame);
    }

    /// <summary>Other chains have run some of the children before, or an earlier reconnect got stuck.</summary>
    public override void Enter()
    {
        Reset();
        base.Enter();
    }

    /// <summary>It can be asked for again at once.</summary>
    public override void Done()
    {
        base.Done();
        mIsDone = false;
    }
}
