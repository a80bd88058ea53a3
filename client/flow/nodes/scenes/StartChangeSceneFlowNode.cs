namespace Kestrun.Node;

/// <summary>
/// Leads from one place into the next, behind the loading window. The scene hub knows the new place from the first step
/// on; the old one stands until the last.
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
        GlobalContext.flowManager.PrepareChangeScene(false);
        GlobalContext.loadingCanvas.ShowOrHideLoadingWindow(true);
    }
}
