using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Starts another login if there is a new update, because the player can't continue without it.</summary>
public sealed class VersionCheckNode() : PNode(NodeDefine.VersionCheck)
{
    public override void Excute()
    {
        VersionMgr versions = GlobalContext.verMgr;
        if (versions.GetServerResVersion() != 0 && versions.currentResVersion < versions.GetServerResVersion())
            GlobalContext.appMgr.Relogin(bReset: false);
        else
            Done();
    }
}
