using Lua;

namespace Kestrun;

/// <summary>
/// The channel, which is the store that has published the game. On the desktop there is no store, so calls such as
/// Login and Pay do nothing.
/// </summary>
[Given]
public static class KxLuaPlatform
{
    private const string SERVER_KEY = "serverKey";

    private static Game.PlatformManager Channel => GlobalContext.platformManager;

    /// <summary>Returns the name of the channel.</summary>
    public static string GetChannelKey() => Channel.GetChannelKey();

    /// <summary>
    /// Returns the address of the central web server, which provides updates and the list of servers.
    /// </summary>
    public static string GetServerKey() => Channel.GetPlatformInfo(SERVER_KEY);

    /// <summary>Returns the number of the platform.</summary>
    public static int GetPlatformId() => Channel.GetPlatformId();

    /// <summary>Returns a setting of the channel by its name.</summary>
    public static string GetAppParam(string key) => Channel.GetAppParam(key);

    /// <summary>Returns the ID that the channel uses for the device.</summary>
    public static string? GetDeviceId() => Channel.GetLoginResult().deviceId;

    /// <summary>Returns the ID that the channel uses for the player.</summary>
    public static string? GetOpenId() => Channel.GetLoginResult().openId;

    /// <summary>Starts the player's login to the channel.</summary>
    public static void Login() => Channel.Login();

    /// <summary>Logs the player out of the channel.</summary>
    public static void Logout() => Channel.Logout();

    /// <summary>
    /// Returns three values: whether the player is logged in to the channel, can switch the account, and can open the
    /// account centre.
    /// </summary>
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

    /// <summary>Lets the player switch to another account.</summary>
    public static void SwitchAccount() => Channel.SwitchAccount();

    /// <summary>Reports the player's progress to the channel, as JSON.</summary>
    public static void SubmitGameData(string json, int type) => Channel.SubmitGameData(json, type);

    /// <summary>Reports the player's progress to the channel, as a table of texts.</summary>
    public static void SubmitLuaData(int type, LuaTable data)
    {
        using (data)
            Channel.SubmitGameData(type, data.ToTexts());
    }

    /// <summary>True if the screen has a notch.</summary>
    public static bool IsHairScreen() => Channel.IsHairScreen();

    /// <summary>Shows the channel's own window for leaving the game. Returns false if the channel has none.</summary>
    public static bool IsShowGameExitWindow() => Channel.Exit();

    /// <summary>Returns a description of the device.</summary>
    public static string GetDeviceInfo() => Channel.GetDeviceInfo();
}
