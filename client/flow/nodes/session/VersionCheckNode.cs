using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Who has missed an update can't just go on playing.</summary>
public sealed class VersionCheckNode() : PNode(NodeDefine.VersionCheck)
{
    public override void Excute()
    {
        VersionMgr versions = GlobalContext.verMgr;
        if (versions.GetServerResVersion() != 0 && versions.currentResVersion < versions.GetServerResVersion())
            GlobalContext.appMgr.Relogin(false);
        else
            Done();
    }
}
