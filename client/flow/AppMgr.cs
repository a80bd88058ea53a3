using Engine;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Game;

/// <summary>
/// Handles the pause and the end of the application, and lost sessions. It also provides the paths of the game's files
/// and the information from the central web server.
/// </summary>
public sealed partial class AppMgr : KxSingleton<AppMgr>
{
    private const string PROXY = "KxAppProxy";

    private Camera? mMainCamera;

    /// <summary>The main camera. It is searched again when the old one no longer exists.</summary>
    public Camera? mainCamera
    {
        get
        {
            if (mMainCamera == null)
                mMainCamera = Camera.Main;
            return mMainCamera;
        }
    }

    public override void Init()
    {
        InitPaths();
        if (GlobalContext.isMobilePlatform)
            PersistentRoot.FindOrCreate(PROXY, typeof(AppProxy));
        events.Listen(KxEventType.OnReconnectIsSuccess, OnReconnectIsSuccess);
        FirstWindowCheck.CheckEachScene(events);
    }

    protected override void OnAppPause(bool isPaused)
    {
        // A phone may end a paused application at any time. That must not count as a failed start of an update.
        if (isPaused && GlobalContext.verMgr != null)
            GlobalContext.verMgr.StopCountingFailures();
        if (GlobalContext.currContextType == ContextType.Game)
            GlobalContext.eventDispatcher.Execute(isPaused ? KxEventType.OnPause : KxEventType.OnResume, []);
    }

    protected override void OnAppQuit()
    {
        if (GlobalContext.luaManager != null)
            GlobalContext.luaManager.DoQuit();
        Logout(bSend: true);
        GlobalContext.Clean();
    }
}
