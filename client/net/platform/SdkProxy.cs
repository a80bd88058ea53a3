using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Receives the SDK's answers. The native part of the application finds it by the name of its object, "KxSdkProxy".
/// </summary>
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

    /// <summary>
    /// Called when the payment has been accepted. The purchase is complete when <see cref="OnPayFinish"/> is called.
    /// </summary>
    public void OnPaySuc(string json) => LogHelper.Info("Callback->OnPaySuc");

    public void OnPayFinish() => Platform.OnPayFinish();

    public void OnForceRelogin()
    {
        LogHelper.Info("Callback->OnForceRelogin");
        Platform.OnForceRelogin();
    }
}

/// <summary>Receives other messages from the native part of a phone's application, on the object "KxAppProxy".</summary>
public sealed class AppProxy : ScriptBehaviour
{
    public void OnExit(string reason) => GlobalContext.eventDispatcher.Execute(KxEventType.OnQuitWindow, []);
}
