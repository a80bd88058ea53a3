namespace Kestrun.Node;

/// <summary>Brings the hero back into the scene in which the connection was lost. The scene itself has stayed.</summary>
public sealed class ReEnterGameNode() : PNode(NodeDefine.ReEnterGame)
{
    public override void Enter()
    {
        GlobalContext.Init(GlobalContext.ContextType.Reconnect);
        GlobalContext.sceneManager.ReconnectInitData();
        GlobalContext.flowManager.LoginFlow();
        GlobalContext.flowManager.PrepareChangeScene(true);
        // The server tells of the scene before the hero stands in it.
        GlobalContext.sceneManager.SetIsNeedClearMsg(false);
    }

    public override void Excute()
    {
        if (!GlobalContext.appMgr.isLoadComplete)
        {
            // Nothing comes any more over a connection that has broken again.
            if (GlobalConstant.IS_NETWORK && !GlobalContext.networkManager.IsConnected())
                GlobalContext.appMgr.Relogin(false);
            else
                GlobalContext.flowManager.HandleReconnect();
            return;
        }
        GlobalContext.flowManager.BeforeChangeScene();
        GlobalContext.flowManager.UpdatePlayerInfo();
        GlobalContext.flowManager.ChangeEnd();
        CommonHelper.SetEventSystemInputEnabled(true);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowOrHideWaitCircle, [false, ""]);
        Done();
    }
}
