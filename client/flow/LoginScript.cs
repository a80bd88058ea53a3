using System.Collections;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Stands in the login scene and has the scripts open the login window. Without it there is nothing that the player could do,
/// so when they fail, he hears why, and can have them read anew.
/// </summary>
public sealed class LoginScript : ScriptBehaviour
{
    protected override void OnStart()
    {
        LuaManager scripts = GlobalContext.luaManager;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnLoginWindow, []);
        if (scripts.IsBroken || scripts.BrokenEvent == KxEventType.OnLoginWindow)
            StartRoutine(TryAgain());
    }

    private static IEnumerator TryAgain()
    {
        yield return GlobalContext.resMgr.WaitForChecks();
        yield return CommonHelper.WaitForRetry(GlobalContext.langManager.GetText(MessageCode.ERROR_FIRST_WINDOW));
        LuaManager.RemoveLuaCaches();
        GlobalContext.appMgr.Restart();
    }
}
