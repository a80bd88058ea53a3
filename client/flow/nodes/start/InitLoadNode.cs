namespace Kestrun.Node;

/// <summary>The start-up chain, from the first file to the login window.</summary>
public sealed class InitLoadNode : SNode
{
    public InitLoadNode() : base(NodeDefine.InitLoad)
    {
        AddNode(NodeDefine.GetLocalVersion);
        AddNode(NodeDefine.FirstPreload);
        AddNode(NodeDefine.LoadClientConfig);
        AddNode(NodeDefine.CommonTNode,
            [NodeDefine.ShowLoadingWindow, NodeDefine.LoadingScene, NodeDefine.LoadLoadingTexture]);
        AddNode(NodeDefine.GetServerList);
        AddNode(NodeDefine.VersionUpdate);
    }
}
