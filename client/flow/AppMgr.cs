using Engine;

namespace Kestrun.Game;

/// <summary>Leads through the application's pauses, relogins, reconnects and its end.</summary>
public sealed partial class AppMgr : KxSingleton<AppMgr>
{
    private Camera? mMainCamera;

    /// <summary>Fetched once, and again when it is gone.</summary>
    public Camera? mainCamera => mMainCamera == null ? mMainCamera = Camera.Main : mMainCamera;

    public override void Init() => InitPaths();

    protected override void OnAppQuit() => GlobalContext.Clean();
}
