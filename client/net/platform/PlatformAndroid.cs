using Engine;
using Newtonsoft.Json;

namespace Kestrun;

/// <summary>The running activity of an Android application. Its methods are called by their names.</summary>
public interface IActivity
{
    /// <returns>Null if the method has no result.</returns>
    object? Call(string method, params object?[] args);
}

/// <summary>
/// Calls the channel's SDK through the Android activity. A failed call is logged and returns a default value.
/// </summary>
public sealed class PlatformAndroid(IActivity activity) : PlatformInterface
{
    /// <summary>The native part of the application sets this before the client starts.</summary>
    public static IActivity? CurrentActivity { get; set; }

    public override void Init(U8InitData data)
    {
        LogHelper.Info("platform android init");
        SDKCall("initSDK");
    }

    public override void Login()
    {
        LogHelper.Info("call login ...");
        SDKCall("login");
    }

    public override bool Logout()
    {
        LogHelper.Info("call logout ...");
        return IsSupportLogout() && CallAndReturnTrue("logout");
    }

    public override bool ShowAccountCenter() => IsSupportAccountCenter() && CallAndReturnTrue("showAccountCenter");
    public override bool SDKExit() => IsSupportExit() && CallAndReturnTrue("exit");
    public override void SubmitGameData(U8ExtraGameData data) => SDKCall("submitExtraData", EncodeGameData(data));
    public override void Pay(U8PayParams data) => SDKCall("pay", EncodePayParams(data));
    public override bool IsSupportExit() => SDKCall<bool>("isSupportExit");
    public override bool IsSupportAccountCenter() => SDKCall<bool>("isSupportAccountCenter");
    public override bool IsSupportLogout() => SDKCall<bool>("isSupportLogout");
    public override bool IsHairScreen() => SDKCall<bool>("isHairScreen");
    public override string? GetDeviceInfo() => SDKCall<string>("getDeviceInfo");
    public override string? GetSimulatorCode() => SDKCall<string>("getSimulatorCode");

    /// <summary>Returns a report as JSON, with all members in the order of their declaration.</summary>
    public static string EncodeGameData(U8ExtraGameData data) => JsonConvert.SerializeObject(data);

    /// <summary>Returns the purchase as JSON, in the order that the channel requires.</summary>
    public static string EncodePayParams(U8PayParams data) => JsonConvert.SerializeObject(new
    {
        data.userId,
        data.playerName,
        data.playerLevel,
        data.productId,
        data.productName,
        data.productDesc,
        data.serverId,
        data.postAmount,
        data.playerId,
        data.timestamp,
        data.custom,
        data.exchange,
        data.serverName,
    });

    private bool CallAndReturnTrue(string method)
    {
        SDKCall(method);
        return true;
    }

    private void SDKCall(string method, params object?[] args) => SDKCall<object>(method, args);

    private T? SDKCall<T>(string method, params object?[] args)
    {
        try
        {
            return (T?)activity.Call(method, args);
        }
        catch (Exception e)
        {
            Log.Exception(e);
            return default;
        }
    }
}
