/*
 * Excute calls GlobalContext.Init behind TryLock, but the step ends only through the
 * OnLuaInitComplete event. Its handler finishes at once if the server list has arrived, and
 * otherwise starts a coroutine that checks isGetServerListSuccess in each frame.
 */
using System.Collections;

namespace Kestrun.Node;

/// <summary>Starts the network and the scripts, then waits until the server list is there too.</summary>
public sealed class InitLuaNode() : PNode(NodeDefine.InitLua)
{
    public override void Enter() =>
        GlobalContext.eventDispatcher.Register(KxEventType.OnLuaInitComplete, OnLuaInitComplete);

    public override void Exit()
    {
        // Undoes the registration from Enter; otherwise a later event would still call the handler
        // of a step that has been left.
        GlobalContext.eventDispatcher.UnRegister(KxEventType.OnLuaInitComplete, OnLuaInitComplete);
        base.Exit();
    }

    public override void Excute()
    {
        if (TryLock())
            GlobalContext.Init(GlobalContext.ContextType.Update);
    }

    private void OnLuaInitComplete(long nouse)
    {
        if (GlobalContext.appMgr.isGetServerListSuccess)
        {
            Done();
            return;
        }
        if (GlobalContext.progressInfo.error is not null)
            LogHelper.Error("get serverList error!!!!");
        Work(WaitGetServerListDone());
    }

    private IEnumerator WaitGetServerListDone()
    {
        while (!GlobalContext.appMgr.isGetServerListSuccess)
            yield return null;
        Done();
    }
}
