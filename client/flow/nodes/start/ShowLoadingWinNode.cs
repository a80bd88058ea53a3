namespace Kestrun.Node;

/// <summary>Makes the loading scene open its window, which only happens at the first start of the process.</summary>
public sealed class ShowLoadingWinNode() : PNode(NodeDefine.ShowLoadingWindow)
{
    public override void Excute()
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowLoadingWindow, 0L);
        Done();
    }
}
