using System.Numerics;

namespace Kestrun.Node;

/// <summary>Begins the game, and asks for its first scene: the server says which.</summary>
public sealed class DoLoginFlowNode() : PNode(NodeDefine.DoLoginFlow)
{
    public override void Excute()
    {
        if (GlobalContext.loginManager.isRunning || !TryLock())
            return;
        if (!GlobalContext.loginManager.isLogicLogined)
        {
            GlobalContext.appMgr.Relogin(true);
            return;
        }
        GlobalContext.appMgr.EnterPlace();
        GlobalContext.Init(GlobalContext.ContextType.Game);
        GlobalContext.flowManager.LoginFlow();
        GlobalContext.flowManager.ChangeScene(0, Vector3.Zero, 0, 0);
        Done();
    }
}
