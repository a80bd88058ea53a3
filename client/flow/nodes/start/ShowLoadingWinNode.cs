namespace Kestrun.Node;

/// <summary>Has the start-up script open its window, which it does at the first start only.</summary>
public sealed class ShowLoadingWinNode() : PNode(NodeDefine.ShowLoadingWindow)
{
    public override void Excute()
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowLoadingWindow, 0L);
        Done();
    }
}
