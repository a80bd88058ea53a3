using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Checks in each new scene whether the scripts could open its first window, because the player can't do anything
/// without a window. If the scripts have failed, the game starts again without the faulty update, or offers to load the
/// scripts again.
/// </summary>
internal sealed class FirstWindowCheck : Behaviour
{
    /// <summary>Starts a check in every scene that opens from now on.</summary>
    public static void CheckEachScene(Listeners<KxEventType> events)
    {
        // An installed update counts as faulty if the game hangs while it loads a scene. Online games don't need this
        // check, because they install the next update before they load any scene.
        events.Listen(KxEventType.OnChangeSceneStart, (long _) =>
        {
            if (!GlobalConstant.IS_NETWORK)
                GlobalContext.verMgr.BeginTrial();
        });
        events.Listen(KxEventType.OnLoginWindow, (object?[] _) => StartCheck(KxEventType.OnLoginWindow));
        events.Listen(KxEventType.OnRoleWindow, (object?[] _) => StartCheck(KxEventType.OnRoleWindow));
        events.Listen(KxEventType.OnSceneLoaded, (float _, float _, float _) => StartCheck(KxEventType.OnSceneLoaded));
    }

    private static void StartCheck(KxEventType windowEvent)
    {
        var check = new SceneObject(nameof(FirstWindowCheck)).AddComponent<FirstWindowCheck>();
        check.StartRoutine(check.Check(windowEvent));
    }

    private IEnumerator Check(KxEventType windowEvent)
    {
        // Wait a frame, because the scripts may receive the event after this class.
        yield return null;
        LuaManager scripts = GlobalContext.luaManager;
        bool haveScriptsFailed = scripts != null && (scripts.IsBroken || scripts.LastFailedEvent == windowEvent);
        if (!haveScriptsFailed)
        {
            if (scripts != null)
                GlobalContext.verMgr.EndStart(hasEnteredScene: windowEvent == KxEventType.OnSceneLoaded);
            Destroy(SceneObject);
            yield break;
        }

        yield return GlobalContext.resMgr.WaitForFileChecks();
        // Only at the login window may the game restart without asking the player.
        if (windowEvent == KxEventType.OnLoginWindow)
        {
            bool isRestarting = GlobalContext.verMgr.TryRestartWithoutUpdate();
            if (isRestarting)
                yield break;
        }

        yield return CommonHelper.WaitForRetry(GlobalContext.langManager.GetText(MessageCode.ERROR_FIRST_WINDOW));
        LuaManager.RemoveLuaCaches();
        bool isRestartingWithoutUpdate = GlobalContext.verMgr.TryRestartWithoutUpdate();
        if (!isRestartingWithoutUpdate)
            GlobalContext.appMgr.Restart();
    }
}
