using System.Numerics;

namespace Kestrun.Node;

/// <summary>Starts the game for the role that has logged in, and asks the server for the role's last scene.</summary>
public sealed class DoLoginFlowNode() : PNode(NodeDefine.DoLoginFlow)
{
    public override void Excute()
    {
        // Wait until the login has ended.
        if (GlobalContext.loginManager.isRunning || !TryBeginWork())
            return;
        // The login has failed.
        if (!GlobalContext.loginManager.isLogicLogined)
        {
            GlobalContext.appMgr.Relogin(bReset: true);
            return;
        }

        GlobalContext.appMgr.OnEnteringGame();
        GlobalContext.Init(GlobalContext.ContextType.Game);
        GlobalContext.flowManager.LoginFlow();
        GlobalContext.flowManager.ChangeScene(sceneId: 0, scenePos: Vector3.Zero, type: 0, dungeonId: 0);
        Done();
    }
}
