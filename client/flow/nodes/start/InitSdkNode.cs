using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Starts the SDK of the channel, if there is one, and waits until it is ready.</summary>
public sealed class InitSdkNode() : PNode(NodeDefine.InitSdk)
{
    public override void Enter()
    {
        PlatformManager platform = GlobalContext.platformManager;
        if (platform.IsDefaultChannel() || platform.IsInited())
        {
            Done();
            return;
        }

        // Excute ends this step when the SDK is ready. If the SDK is missing, this never happens, so tell the player
        // the reason.
        platform.InitSdk();
        if (!platform.HasSdk)
            StartNotice.Show(GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_START_NO_SDK, platform.GetChannelKey()));
    }

    public override void Excute()
    {
        if (GlobalContext.platformManager.IsInited())
            Done();
    }
}
