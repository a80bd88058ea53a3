namespace Kestrun.Node;

/// <summary>
/// The chain that leads from one scene to the next, behind the loading window. The scene manager has the data of the
/// new scene from the first step on, while the old scene stays open until the last.
/// </summary>
public sealed class StartChangeSceneFlowNode : SNode
{
    public StartChangeSceneFlowNode() : base(NodeDefine.StartChangeSceneFlow)
    {
        AddNode(NodeDefine.LoadLevelConfig);
        AddNode(NodeDefine.PreloadGameLevelAB);
        AddNode(NodeDefine.LoadGameAssets);
        AddNode(NodeDefine.ChangeGameScene);
    }

    public override void Enter()
    {
        base.Enter();
        GlobalContext.flowManager.PrepareChangeScene(isReconnect: false);
        GlobalContext.loadingCanvas.ShowOrHideLoadingWindow(isShow: true);
    }
}
