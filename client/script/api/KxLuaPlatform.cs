using Lua;

namespace Kestrun;

/// <summary>The channel on which the game was published, for scripts. Its later answers come as events.</summary>
[Given]
public static class KxLuaPlatform
{
    private const string SERVER_KEY = "serverKey";

    private static Game.PlatformManager Channel => GlobalContext.platformManager;

    /// <summary>The name of the channel.</summary>
    public static string GetChannelKey() => Channel.GetChannelKey();

    /// <summary>Under which name it has its servers.</summary>
    public static string GetServerKey() => Channel.GetPlatformInfo(SERVER_KEY);

    /// <summary>The number of the platform.</summary>
    public static int GetPlatformId() => Channel.GetPlatformId();

    /// <summary>A value that the channel sets, by name.</summary>
    public static string GetAppParam(string key) => Channel.GetAppParam(key);

    /// <summary>By what the channel knows the device.</summary>
    public static string? GetDeviceId() => Channel.GetLoginResult().deviceId;

    /// <summary>By what it knows the player.</summary>
    public static string? GetOpenId() => Channel.GetLoginResult().openId;

    /// <summary>Lets the player log in to the channel.</summary>
    public static void Login() => Channel.Login();

    /// <summary>Logs him out.</summary>
    public static void Logout() => Channel.Logout();

    /// <summary>Whether he is logged in; may change the account; may open the account centre.</summary>
    public static bool GetSDKLoginData(out bool isSwitchAccount, out bool isShowCenter)
    {
        isSwitchAccount = Channel.IsSwitchAccount();
        isShowCenter = Channel.IsShowCenter();
        return Channel.IsLogined();
    }

    /// <summary>Opens the channel's payment for a product.</summary>
    public static void Pay(int nKey, int amount, int chargeType, string productId, string productName, string custom) =>
        Channel.Pay(nKey, amount, chargeType, productId, productName, custom);

    /// <summary>Opens the account centre.</summary>
    public static void ShowCenter() => Channel.ShowAccountCenter();

    /// <summary>Lets the player take another account.</summary>
    public static void SwitchAccount() => Channel.SwitchAccount();

    /// <summary>Tells the channel how far the player has come, as JSON.</summary>
    public static void SubmitGameData(string json, int type) => Channel.SubmitGameData(json, type);

    /// <summary>The same as a table of texts.</summary>
    public static void SubmitLuaData(int type, LuaTable data)
    {
        using (data)
            Channel.SubmitGameData(type, data.ToTexts());
    }

    /// <summary>The screen has a notch.</summary>
    public static bool IsHairScreen() => Channel.IsHairScreen();

    /// <summary>Asks the channel to show its own farewell; false when it has none.</summary>
    public static bool IsShowGameExitWindow() => Channel.Exit();

    /// <summary>What there is to say of the device.</summary>
    public static string GetDeviceInfo() => Channel.GetDeviceInfo();
}
