using System.Collections;

namespace Kestrun.Node;

/// <summary>Starts the network and the scripts, then waits until the server list is there too.</summary>
public sealed class InitLuaNode() : PNode(NodeDefine.InitLua)
{
    public override void Enter() => events.Listen(KxEventType.OnLuaInitComplete, OnLuaInitComplete);

    public override void Excute()
    {
        if (TryLock())
            GlobalContext.Init(GlobalContext.ContextType.Update);
    }

    private void OnLuaInitComplete(long nouse)
    {
        if (GlobalContext.appMgr.isGetServerListSuccess)
            Done();
        else
            Work(WaitGetServerListDone());
    }

    private IEnumerator WaitGetServerListDone()
    {
        bool isTold = false;
        while (!GlobalContext.appMgr.isGetServerListSuccess)
        {
            // The steps since may have wiped it from the screen, where nothing else says why the game doesn't go on.
            if (!isTold && GlobalContext.appMgr.serverListError is { } error)
            {
                LogHelper.Error("get serverList error!!!!");
                GlobalContext.progressInfo.SetError(error);
                isTold = true;
            }
            yield return null;
        }
        Done();
    }
}
