namespace Kestrun.Node;

/// <summary>The chain that takes the chosen role into the game. The scripts start it.</summary>
public sealed class EnterGameNode : RootNode
{
    /// <summary>The steps of the start-up that must run again.</summary>
    private static readonly string[] mRepeatedSteps =
        [NodeDefine.ShowLoadingWindow, NodeDefine.LoadingScene, NodeDefine.LoadLoadingTexture];

    public EnterGameNode() : base(NodeDefine.EnterGame)
    {
        AddNode(NodeDefine.CheckCreateRole);
        AddNode(NodeDefine.DoLoginFlow);
    }

    /// <summary>
    /// Also resets some steps of the start-up. They must run again if the player was in the game with another role
    /// before.
    /// </summary>
    public override void Enter()
    {
        foreach (string node in mRepeatedSteps)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, node);
        base.Enter();
    }
}
