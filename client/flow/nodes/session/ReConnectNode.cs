namespace Kestrun.Node;

/// <summary>
/// The reconnect chain: takes up a lost session again without leaving the scene. Whatever fails on the way ends in another
/// login.
/// </summary>
public sealed class ReConnectNode : SNode
{
    private bool mIsInit;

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

    /// <summary>Other chains have run some of the children before.</summary>
    public override void Excute()
    {
        if (!mIsInit)
        {
            mIsInit = true;
            Reset();
        }
        base.Excute();
    }

    /// <summary>Ready for the next time at once.</summary>
    public override void Done()
    {
        mIsInit = false;
        base.Done();
        mIsDone = false;
        mLocked = false;
    }
}
