namespace Kestrun.Node;

/// <summary>Starts another login after the logic server couldn't be reached or has refused the session.</summary>
public sealed class CennectLogicServerFailedNode() : PNode(NodeDefine.CennectLogicServerFailed)
{
    public override void Excute()
    {
        if (TryBeginWork())
            GlobalContext.appMgr.Relogin(bReset: false);
    }
}
