using Engine;

namespace Kestrun.Node;

/// <summary>Returns to the loading scene, whose script runs the start-up chain again.</summary>
public sealed class LoginOutGamNodes() : PNode(NodeDefine.LoginOutGame)
{
    public override void Excute()
    {
        if (GlobalContext.loginManager != null)
            GlobalContext.loginManager.subid = 0;
        bool isAlreadyOpen = Scenes.ActiveName == GlobalConstant.SCENE_LOADING;
        if (!isAlreadyOpen)
            Scenes.Load(GlobalConstant.SCENE_LOADING);
        Done();
        // If the loading scene was already open, its script doesn't start again.
        if (isAlreadyOpen)
            GlobalContext.chainNodeMgr.Run();
    }
}
