namespace Kestrun.Node;

/// <summary>Updates the game, then starts the scripts and opens the login scene.</summary>
public sealed class VersionUpdateNode : SNode
{
    public VersionUpdateNode() : base(NodeDefine.VersionUpdate)
    {
        AddNode(NodeDefine.DownLoadApp);
        AddNode(NodeDefine.DownloadUpdateFiles);
        AddNode(NodeDefine.CommonTNode, [NodeDefine.LoginPreload]);
        AddNode(NodeDefine.InitLua);
        AddNode(NodeDefine.EnterLogin);
    }
}
