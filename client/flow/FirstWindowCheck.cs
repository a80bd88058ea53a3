using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Checks in each new scene whether the scripts could open its first window, because the player can't do anything
/// without a window. If the scripts have failed, or if the scene itself can't be loaded, the game starts again without
/// the faulty update, or tells the player and offers to try again.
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
            if (!GlobalConstant.IS_NETWORK && GlobalContext.verMgr != null)
                GlobalContext.verMgr.StartCountingFailures();
        });
        events.Listen(KxEventType.OnLoginWindow, (object?[] _) => StartCheck(KxEventType.OnLoginWindow));
        events.Listen(KxEventType.OnRoleWindow, (object?[] _) => StartCheck(KxEventType.OnRoleWindow));
        events.Listen(KxEventType.OnSceneLoaded, (float _, float _, float _) => StartCheck(KxEventType.OnSceneLoaded));
        // Remove the handler first, so that it is never called twice.
        Scenes.NotFound -= OnSceneNotFound;
        Scenes.NotFound += OnSceneNotFound;
    }

    private static void StartCheck(KxEventType windowEvent)
    {
        FirstWindowCheck check = Create();
        check.StartRoutine(check.Check(windowEvent));
    }

    private static void OnSceneNotFound(string scene)
    {
        string problem = GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_SCENE_NOT_FOUND, scene);
        Create().StartRoutine(Recover(problem, canRestartAtOnce: scene == GlobalConstant.SCENE_LOGIN));
    }

    private static FirstWindowCheck Create() => new SceneObject(nameof(FirstWindowCheck)).AddComponent<FirstWindowCheck>();

    private IEnumerator Check(KxEventType windowEvent)
    {
        // Wait a frame, because the scripts may receive the event after this class.
        yield return null;
        LuaManager scripts = GlobalContext.luaManager;
        bool haveScriptsFailed = scripts != null && (scripts.IsBroken || scripts.LastFailedEvent == windowEvent);
        if (!haveScriptsFailed)
        {
            if (scripts != null)
                GlobalContext.verMgr.OnFirstWindowOpened(hasEnteredScene: windowEvent == KxEventType.OnSceneLoaded);
            Destroy(SceneObject);
            yield break;
        }

        string problem = GlobalContext.langManager.GetText(MessageCode.ERROR_FIRST_WINDOW);
        yield return Recover(problem, canRestartAtOnce: windowEvent == KxEventType.OnLoginWindow);
    }

    /// <summary>A routine that restarts the game, if possible without the faulty update.</summary>
    /// <param name="canRestartAtOnce">
    /// True if the game may restart without asking the player. This is only allowed before the login.
    /// </param>
    private static IEnumerator Recover(string problem, bool canRestartAtOnce)
    {
        yield return GlobalContext.resMgr.WaitForFileChecks();
        if (canRestartAtOnce)
        {
            // This restarts the game only if an update is in use.
            bool isRestarting = GlobalContext.verMgr.TryRestartWithoutUpdate();
            if (isRestarting)
                yield break;
        }

        // Either the player is playing already and must agree to a restart, or no update is in use. Without an update, a
        // restart alone may not help. The error may be in a cached script, so also read all scripts again.
        yield return CommonHelper.WaitForRetry(problem);
        LuaManager.RemoveLuaCaches();
        bool isRestartingWithoutUpdate = GlobalContext.verMgr.TryRestartWithoutUpdate();
        if (!isRestartingWithoutUpdate)
            GlobalContext.appMgr.Restart();
    }
}
