namespace Kestrun.Node;

/// <summary>Brings the hero back into the scene, which has stayed open since the connection was lost.</summary>
public sealed class ReEnterGameNode() : PNode(NodeDefine.ReEnterGame)
{
    public override void Enter()
    {
        GlobalContext.Init(GlobalContext.ContextType.Reconnect);
        GlobalContext.sceneManager.ReconnectInitData();
        GlobalContext.flowManager.LoginFlow();
        GlobalContext.flowManager.PrepareChangeScene(isReconnect: true);
        // Keep the server's events about the scene, because they arrive before the hero is there.
        GlobalContext.sceneManager.SetIsNeedClearMsg(isNeedClearMsg: false);
    }

    public override void Excute()
    {
        if (!GlobalContext.appMgr.isLoadComplete)
        {
            // The connection was lost again, so no reply will arrive.
            if (GlobalConstant.IS_NETWORK && !GlobalContext.networkManager.IsConnected())
                GlobalContext.appMgr.Relogin(bReset: false);
            else
            {
                // This sends the next request as soon as the server has answered the last one.
                GlobalContext.flowManager.HandleReconnect();
            }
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
