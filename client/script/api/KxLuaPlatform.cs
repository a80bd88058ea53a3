using Lua;

namespace Kestrun;

/// <summary>The channel on which the game was published, for scripts. Its later answers come as events.</summary>
public static class KxLuaPlatform
{
    private const string SERVER_KEY = "serverKey";

    private static Game.PlatformManager Channel => GlobalContext.platformManager;

    public static string GetChannelKey() => Channel.GetChannelKey();
    public static string GetServerKey() => Channel.GetPlatformInfo(SERVER_KEY);
    public static int GetPlatformId() => Channel.GetPlatformId();
    public static string GetAppParam(string key) => Channel.GetAppParam(key);
    public static string? GetDeviceId() => Channel.GetLoginResult().deviceId;
    public static string? GetOpenId() => Channel.GetLoginResult().openId;
    public static void Login() => Channel.Login();
    public static void Logout() => Channel.Logout();

    /// <returns>The player is logged in; may change the account; may open the account centre.</returns>
    public static bool GetSDKLoginData(out bool isSwitchAccount, out bool isShowCenter)
    {
        isSwitchAccount = Channel.IsSwitchAccount();
        isShowCenter = Channel.IsShowCenter();
        return Channel.IsLogined();
    }

    public static void Pay(int nKey, int amount, int chargeType, string productId, string productName, string custom) =>
        Channel.Pay(nKey, amount, chargeType, productId, productName, custom);

    public static void ShowCenter() => Channel.ShowAccountCenter();
    public static void SwitchAccount() => Channel.SwitchAccount();
    public static void SubmitGameData(string json, int type) => Channel.SubmitGameData(json, type);

    public static void SubmitLuaData(int type, LuaTable data)
    {
        using (data)
            Channel.SubmitGameData(type, data.ToTexts());
    }

    /// <summary>The screen has a notch.</summary>
    public static bool IsHairScreen() => Channel.IsHairScreen();

    /// <summary>Asks the channel to show its own farewell; false when it has none.</summary>
    public static bool IsShowGameExitWindow() => Channel.Exit();

    public static string GetDeviceInfo() => Channel.GetDeviceInfo();
}
