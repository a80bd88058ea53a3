namespace Kestrun;

/// <summary>The functions of a channel's SDK. Its answers arrive at <see cref="SdkProxy"/>.</summary>
public abstract class PlatformInterface
{
    public virtual void Init(U8InitData data) { }
    public abstract void Login();
    /// <returns>
    /// False if the SDK doesn't have this function. The same applies to <see cref="ShowAccountCenter"/> and <see
    /// cref="SDKExit"/>.
    /// </returns>
    public abstract bool Logout();
    public abstract bool ShowAccountCenter();
    public abstract void SubmitGameData(U8ExtraGameData data);
    public abstract bool SDKExit();
    public abstract void Pay(U8PayParams data);
    public abstract bool IsSupportExit();
    public abstract bool IsSupportAccountCenter();
    public abstract bool IsSupportLogout();
    /// <summary>Returns whether the screen has a notch.</summary>
    public abstract bool IsHairScreen();
    public abstract string? GetDeviceInfo();
    /// <summary>Returns the code by which the login server knows whether the game runs in an emulator.</summary>
    public abstract string? GetSimulatorCode();
}

/// <summary>The platform without an SDK. All calls do nothing, and never fail.</summary>
public sealed class PlatformDefault : PlatformInterface
{
    public override void Login() { }
    public override bool Logout() => false;
    public override bool ShowAccountCenter() => false;
    public override void SubmitGameData(U8ExtraGameData data) { }
    public override bool SDKExit() => false;
    public override void Pay(U8PayParams data) { }
    public override bool IsSupportExit() => false;
    public override bool IsSupportAccountCenter() => false;
    public override bool IsSupportLogout() => false;
    public override bool IsHairScreen() => false;
    public override string GetDeviceInfo() => "default";
    public override string GetSimulatorCode() => "1";
}
