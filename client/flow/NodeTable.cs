/*
 * Maps each node name to a function that builds the node, so that code which knows a step only by
 * its name can get an object for it. This fits how nodes work together: a group starts a child by
 * sending its name in an event, and recognises the finished child by the name that comes back. A
 * key should therefore equal the name that the node passes to its base class, as CommonTNode does.
 * The order of the entries has no influence on the order in which steps run.
 */
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>The functions that create the nodes, by the nodes' names.</summary>
internal static class NodeTable
{
    /// <summary>
    /// The dictionary is built once, but no node is created until its function is called, and every
    /// call returns a new node with its own progress and children. A repeated key would silently
    /// replace the earlier entry, because the indexer is used here. Class names don't always follow
    /// the keys: LoginOutGame creates LoginOutGamNodes, for example. CommonTNode starts without
    /// children and gets them through Init.
    /// </summary>
    public static IReadOnlyDictionary<string, Func<KxNode>> Factories { get; } = new Dictionary<string, Func<KxNode>>
    {
        [NodeDefine.InitLoad] = () => new InitLoadNode(),
        [NodeDefine.GetServerList] = () => new GetServerListNode(),
        [NodeDefine.VersionUpdate] = () => new VersionUpdateNode(),
        [NodeDefine.LoginGame] = () => new LoginGameNode(),
        [NodeDefine.GetLocalVersion] = () => new GetLocalVersionNode(),
        [NodeDefine.FirstPreload] = () => new FirstPreloadNode(),
        [NodeDefine.LoadingScene] = () => new LoadingSceneNode(),
        [NodeDefine.LoadClientConfig] = () => new LoadClientConfigNode(),
        [NodeDefine.ShowLoadingWindow] = () => new ShowLoadingWinNode(),
        [NodeDefine.LoadLoadingTexture] = () => new LoadLoadinTextureNode(),
        [NodeDefine.GetServerMD5] = () => new GetServerMD5Node(),
        [NodeDefine.InitSdk] = () => new InitSdkNode(),
        [NodeDefine.DownloadServerList] = () => new DownloadServerListNode(),
        [NodeDefine.DownLoadApp] = () => new DownLoadAppNode(),
        [NodeDefine.DownloadUpdateFiles] = () => new DownloadUpdateFiles(),
        [NodeDefine.LoginPreload] = () => new LoginPreloadNode(),
        [NodeDefine.InitLua] = () => new InitLuaNode(),
        [NodeDefine.EnterLogin] = () => new EnterLoginNode(),
        [NodeDefine.ConnectLoginServer] = () => new ConnectLoginServerNode(),
        [NodeDefine.ConnectLoginServerSuccess] = () => new ConnectLoginServerSuccessNode(),
        [NodeDefine.ConnectLoginServerFailed] = () => new ConnectLoginServerFailedNode(),
        [NodeDefine.CennectLogicServer] = () => new CennectLogicServerNode(),
        [NodeDefine.CennectLogicServerSuccessEmpty] = () => new CennectLogicServerSuccessEmptyNode(),
        [NodeDefine.CennectLogicServerFailed] = () => new CennectLogicServerFailedNode(),
        [NodeDefine.CennectLogicServerSuccess] = () => new CennectLogicServerSuccessNode(),
        [NodeDefine.EnterRole] = () => new EnterRoleNode(),
        [NodeDefine.EnterGame] = () => new EnterGameNode(),
        [NodeDefine.CheckCreateRole] = () => new CheckCreateRoleNode(),
        [NodeDefine.DoLoginFlow] = () => new DoLoginFlowNode(),
        [NodeDefine.StartChangeSceneFlow] = () => new StartChangeSceneFlowNode(),
        [NodeDefine.LoadLevelConfig] = () => new LoadLevelConfigNode(),
        [NodeDefine.LoadSceneConfig] = () => new LoadSceneConfigNode(),
        [NodeDefine.LoadEnterGameConfig] = () => new LoadEnterGameConfigNode(),
        [NodeDefine.PrepareChangeScence] = () => new PrepareChangeScenceNode(),
        [NodeDefine.PreloadGameLevelAB] = () => new PreloadGameLevelABNode(),
        [NodeDefine.LoadGameAssets] = () => new LoadGameAssetsNode(),
        [NodeDefine.ChangeGameScene] = () => new ChangeGameSceneNode(),
        [NodeDefine.DownLoadScene] = () => new DownLoadSceneNode(),
        [NodeDefine.PreloadScene] = () => new PreloadSceneNode(),
        [NodeDefine.EnterScene] = () => new EnterSceneNode(),
        [NodeDefine.LoadLua] = () => new LoadLuaNode(),
        [NodeDefine.PreloadGame] = () => new PreloadGameNode(),
        [NodeDefine.LoginOutGame] = () => new LoginOutGamNodes(),
        [NodeDefine.ReConnect] = () => new ReConnectNode(),
        [NodeDefine.ReEnterGame] = () => new ReEnterGameNode(),
        [NodeDefine.VersionCheck] = () => new VersionCheckNode(),
        [NodeDefine.CommonTNode] = () => new CommonTNode(),
    };
}
