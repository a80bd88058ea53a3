using Engine;
using Newtonsoft.Json;

namespace Kestrun;

/// <summary>The running activity of an Android application, which calls its methods by name.</summary>
public interface IActivity
{
    /// <returns>Null from methods without a result.</returns>
    object? Call(string method, params object?[] args);
}

/// <summary>
/// Reaches the channel's SDK through the activity. A call that fails is logged and counts as refused.
/// </summary>
public sealed class PlatformAndroid(IActivity jo) : PlatformInterface
{
    /// <summary>The application's shell sets this before the client starts.</summary>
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
        return IsSupportLogout() && Do("logout");
    }

    public override bool ShowAccountCenter() => IsSupportAccountCenter() && Do("showAccountCenter");
    public override bool SDKExit() => IsSupportExit() && Do("exit");
    public override void SubmitGameData(U8ExtraGameData data) => SDKCall("submitExtraData", EncodeGameData(data));
    public override void Pay(U8PayParams data) => SDKCall("pay", EncodePayParams(data));
    public override bool IsSupportExit() => SDKCall<bool>("isSupportExit");
    public override bool IsSupportAccountCenter() => SDKCall<bool>("isSupportAccountCenter");
    public override bool IsSupportLogout() => SDKCall<bool>("isSupportLogout");
    public override bool IsHairScreen() => SDKCall<bool>("isHairScreen");
    public override string? GetDeviceInfo() => SDKCall<string>("getDeviceInfo");
    public override string? GetSimulatorCode() => SDKCall<string>("getSimulatorCode");

    /// <summary>All members, in the order of the record.</summary>
    public static string EncodeGameData(U8ExtraGameData data) => JsonConvert.SerializeObject(data);

    /// <summary>The channel expects an order of its own.</summary>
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

    private bool Do(string method)
    {
        SDKCall(method);
        return true;
    }

    private void SDKCall(string method, params object?[] args) => SDKCall<object>(method, args);

    private T? SDKCall<T>(string method, params object?[] args)
    {
        try
        {
            return (T?)jo.Call(method, args);
        }
        catch (Exception e)
        {
            Log.Exception(e);
            return default;
        }
    }
}
