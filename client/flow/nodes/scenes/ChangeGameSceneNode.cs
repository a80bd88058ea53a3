namespace Kestrun.Node;

/// <summary>
/// Fetches, loads and opens the scene. Whether something may have to be fetched is decided once for each login.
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
