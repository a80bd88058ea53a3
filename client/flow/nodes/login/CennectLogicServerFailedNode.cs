namespace Kestrun.Node;

/// <summary>The session can't be used, so the player logs in anew.</summary>
public sealed class CennectLogicServerFailedNode() : PNode(NodeDefine.CennectLogicServerFailed)
{
    public override void Excute()
    {
        if (TryLock())
            GlobalContext.appMgr.Relogin(false);
    }
}
