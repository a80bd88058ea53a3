using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Gets the SDK's answers. The application's shell finds it by the name of its object, "KxSdkProxy".</summary>
[Given]
public sealed class SdkProxy : Behaviour
{
    private static PlatformManager Platform => GlobalContext.platformManager;

    public void OnInitSuc(string json)
    {
        LogHelper.Info("Callback->OnInitSuc");
        Platform.OnInitSuc(json);
    }

    public void OnLoginSuc(string json)
    {
        LogHelper.Info("Callback->OnLoginSuc");
        Platform.OnLoginSuc(json);
    }

    public void OnSwitchLogin()
    {
        LogHelper.Info("Callback->OnSwitchLogin");
        Platform.OnSwitchLogin();
    }

    public void OnLogout()
    {
        LogHelper.Info("Callback->OnLogout");
        Platform.OnLogout();
    }

    /// <summary>Only says that the money is on its way; the purchase ends with <see cref="OnPayFinish"/>.</summary>
    public void OnPaySuc(string json) => LogHelper.Info("Callback->OnPaySuc");

    public void OnPayFinish() => Platform.OnPayFinish();

    public void OnForceRelogin()
    {
        LogHelper.Info("Callback->OnForceRelogin");
        Platform.OnForceRelogin();
    }
}

/// <summary>Gets what the shell of a phone reports besides, on the object "KxAppProxy".</summary>
public sealed class AppProxy : ScriptBehaviour
{
    public void OnExit(string reason) => GlobalContext.eventDispatcher.Execute(KxEventType.OnQuitWindow, []);
}
