namespace Kestrun.Node;

/// <summary>
/// Makes the loading scene open its window at the first start of the process. At later logins, the loading scene opens
/// its window itself and ignores this event.
/// </summary>
public sealed class ShowLoadingWinNode() : PNode(NodeDefine.ShowLoadingWindow)
{
    public override void Excute()
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowLoadingWindow, 0L);
        Done();
    }
}
