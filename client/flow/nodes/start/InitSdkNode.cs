namespace Kestrun.Node;

/// <summary>Starts the channel's SDK, where there is one, and waits for it.</summary>
public sealed class InitSdkNode() : PNode(NodeDefine.InitSdk)
{
    public override void Enter()
    {
        if (GlobalContext.platformManager.IsDefaultChannel() || GlobalContext.platformManager.IsInited())
            Done();
        else
            GlobalContext.platformManager.InitSdk();
    }

    public override void Excute()
    {
        if (GlobalContext.platformManager.IsInited())
            Done();
    }
}
