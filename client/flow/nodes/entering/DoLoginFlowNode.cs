using System.Numerics;

namespace Kestrun.Node;

/// <summary>Starts the game for the role that has logged in, and asks the server for the role's last scene.</summary>
public sealed class DoLoginFlowNode() : PNode(NodeDefine.DoLoginFlow)
{
    public override void Excute()
    {
        if (GlobalContext.loginManager.isRunning || !TryBeginWork())
            return;
        if (!GlobalContext.loginManager.isLogicLogined)
        {
            GlobalContext.appMgr.Relogin(true);
            return;
        }
        GlobalContext.appMgr.BeginGame();
        GlobalContext.Init(GlobalContext.ContextType.Game);
        GlobalContext.flowManager.LoginFlow();
        GlobalContext.flowManager.ChangeScene(0, Vector3.Zero, 0, 0);
        Done();
    }
}
