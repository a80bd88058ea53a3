using Engine;

namespace Kestrun.Node;

/// <summary>Leads back to the first scene, whose script runs the start-up chain anew.</summary>
public sealed class LoginOutGamNodes() : PNode(NodeDefine.LoginOutGame)
{
    public override void Excute()
    {
        if (GlobalContext.loginManager != null)
            GlobalContext.loginManager.subid = 0;
        bool isThere = Scenes.ActiveName == GlobalConstant.SCENE_LOADING;
        if (!isThere)
            Scenes.Load(GlobalConstant.SCENE_LOADING);
        Done();
        // The script of a scene that stays open doesn't start again.
        if (isThere)
            GlobalContext.chainNodeMgr.Run();
    }
}
