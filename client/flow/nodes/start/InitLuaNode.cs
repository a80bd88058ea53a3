using System.Collections;
using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Starts the network and the scripts, then waits until the server list is there as well.</summary>
public sealed class InitLuaNode() : PNode(NodeDefine.InitLua)
{
    public override void Enter() => events.Listen(KxEventType.OnLuaInitComplete, OnLuaInitComplete);

    public override void Excute()
    {
        if (TryBeginWork())
            GlobalContext.Init(GlobalContext.ContextType.Update);
    }

    private void OnLuaInitComplete(long nouse)
    {
        if (GlobalContext.appMgr.isGetServerListSuccess)
            Done();
        else
            RunWork(WaitGetServerListDone());
    }

    private IEnumerator WaitGetServerListDone()
    {
        AppMgr app = GlobalContext.appMgr;
        VersionMgr versions = GlobalContext.verMgr;
        // The server can take any time to answer. If the game is closed meanwhile, that isn't a failure of the version.
        if (versions != null)
            versions.StopCountingFailures();
        while (!app.isGetServerListSuccess)
        {
            string? error = app.serverListError;
            if (error is not null)
            {
                LogHelper.Error("get serverList error!!!!");
                GlobalContext.progressInfo.SetError(error);
                yield return CommonHelper.WaitForRetry(error);
                app.serverListError = null;
                GlobalContext.progressInfo.SetError(null);
                GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, NodeDefine.DownloadServerList);
                StartNode(NodeDefine.DownloadServerList);
            }

            yield return null;
        }

        if (versions != null)
            versions.StartCountingFailures();
        Done();
    }
}
