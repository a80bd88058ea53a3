namespace Kestrun.Node;

/// <summary>Takes the chosen role, or a new one, into the game. The scripts start it.</summary>
public sealed class EnterGameNode : RootNode
{
    private static readonly string[] mOfStartUp =
        [NodeDefine.ShowLoadingWindow, NodeDefine.LoadingScene, NodeDefine.LoadLoadingTexture];

    public EnterGameNode() : base(NodeDefine.EnterGame)
    {
        AddNode(NodeDefine.CheckCreateRole);
        AddNode(NodeDefine.DoLoginFlow);
    }

    /// <summary>The player may have come before, with another role.</summary>
    public override void Enter()
    {
        foreach (string node in mOfStartUp)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, node);
        base.Enter();
    }
}
