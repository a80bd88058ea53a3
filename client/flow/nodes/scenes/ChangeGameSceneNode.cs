namespace Kestrun.Node;

/// <summary>
/// Downloads, loads and opens the scene. The step for the download is only added if files are missing when this node is
/// created, which happens once for each login.
/// </summary>
public sealed class ChangeGameSceneNode : SNode
{
    public ChangeGameSceneNode() : base(NodeDefine.ChangeGameScene)
    {
        if (GlobalContext.verMgr.GetMissingABsCount() > 0)
            AddNode(NodeDefine.DownLoadScene);
        AddNode(NodeDefine.PreloadScene);
        AddNode(NodeDefine.EnterScene);
    }
}
