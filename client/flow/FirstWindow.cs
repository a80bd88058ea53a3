using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Stands in each scene in which the scripts are to open a window. Without it there is nothing that the player could do, so
/// when they fail, the game begins anew if that may help, or he hears why and can have them read again.
/// </summary>
internal sealed class FirstWindow : Behaviour
{
    /// <summary>Looks after each of them from now on.</summary>
    public static void Watch(Listeners<KxEventType> events)
    {
        // A place can be what hangs. Online that does no harm: the next version comes before it.
        events.Listen(KxEventType.OnChangeSceneStart, (long _) =>
        {
            if (!GlobalConstant.IS_NETWORK)
                GlobalContext.verMgr.BeginTrial();
        });
        events.Listen(KxEventType.OnLoginWindow, (object?[] _) => Begin(KxEventType.OnLoginWindow));
        events.Listen(KxEventType.OnRoleWindow, (object?[] _) => Begin(KxEventType.OnRoleWindow));
        events.Listen(KxEventType.OnSceneLoaded, (float _, float _, float _) => Begin(KxEventType.OnSceneLoaded));
    }

    private static void Begin(KxEventType opening)
    {
        var here = new SceneObject(nameof(FirstWindow)).AddComponent<FirstWindow>();
        here.StartRoutine(here.Check(opening));
    }

    private IEnumerator Check(KxEventType opening)
    {
        // The scripts may hear of it last.
        yield return null;
        LuaManager scripts = GlobalContext.luaManager;
        if (scripts == null || !scripts.IsBroken && scripts.BrokenEvent != opening)
        {
            if (scripts != null)
                GlobalContext.verMgr.EndStart(isInPlace: opening == KxEventType.OnSceneLoaded);
            Destroy(SceneObject);
            yield break;
        }
        yield return GlobalContext.resMgr.WaitForChecks();
        // Whoever is further than that isn't led back without a word.
        if (opening == KxEventType.OnLoginWindow && GlobalContext.verMgr.TryAnotherStart())
            yield break;
        yield return CommonHelper.WaitForRetry(GlobalContext.langManager.GetText(MessageCode.ERROR_FIRST_WINDOW));
        LuaManager.RemoveLuaCaches();
        if (!GlobalContext.verMgr.TryAnotherStart())
            GlobalContext.appMgr.Restart();
    }
}
