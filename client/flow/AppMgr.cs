using Engine;

namespace Kestrun.Game;

/// <summary>Knows the application's folders and addresses, and leads through pause, relogin, reconnect and quitting.</summary>
public sealed class AppMgr : KxSingleton<AppMgr>
{
    private Camera? mMainCamera;

    /// <summary>Fetched once, and again when it is gone.</summary>
    public Camera? mainCamera => mMainCamera == null ? mMainCamera = Camera.Main : mMainCamera;

    protected override void OnAppQuit() => GlobalContext.Clean();
}
