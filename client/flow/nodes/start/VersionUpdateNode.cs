namespace Kestrun.Node;

/// <summary>Brings the game up to date, then the scripts to life.</summary>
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
