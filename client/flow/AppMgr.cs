using Engine;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Game;

/// <summary>
/// Leads through the application's pauses and its end, and knows where the game's files lie, what the central server
/// says, and how a lost session goes on.
/// </summary>
public sealed partial class AppMgr : KxSingleton<AppMgr>
{
    private const string PROXY = "KxAppProxy";

    private Camera? mMainCamera;

    /// <summary>Fetched once, and again when it is gone.</summary>
    public Camera? mainCamera => mMainCamera == null ? mMainCamera = Camera.Main : mMainCamera;

    public override void Init()
    {
        InitPaths();
        if (GlobalContext.isMobilePlatform)
            PersistentRoot.FindOrCreate(PROXY, typeof(AppProxy));
        events.Listen(KxEventType.OnReconnectIsSuccess, OnReconnectIsSuccess);
        FirstWindow.Watch(events);
    }

    protected override void OnAppPause(bool isPaused)
    {
        // Phones end at any moment what rests in the background.
        if (isPaused)
            GlobalContext.verMgr.EndTrial();
        if (GlobalContext.currContextType == ContextType.Game)
            GlobalContext.eventDispatcher.Execute(isPaused ? KxEventType.OnPause : KxEventType.OnResume, []);
    }

    protected override void OnAppQuit()
    {
        if (GlobalContext.luaManager != null)
            GlobalContext.luaManager.DoQuit();
        Logout(true);
        GlobalContext.Clean();
    }
}
