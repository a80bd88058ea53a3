using System.Globalization;
using Engine;

namespace Kestrun;

/// <summary>The stages that a player reaches one after another before the game begins.</summary>
public enum GamePoint
{
    Activation = 1,
    Zip = 2,
    ShowSdk = 3,
    LoginSdk = 4,
    LoginServer = 5,
    CreateSuccess = 13,
}

/// <summary>
/// Reports to the game's operator which stages players reach before the game begins. Nothing waits for the replies.
/// </summary>
public static class HttpHelper
{
    private const string REPORT_PATH = "/api/convert";

    /// <summary>The address for the reports. It is read at the first report, and later changes are ignored.</summary>
    private static string? mCustomUrl;

    private static int reqId = 10000000;

    public static void PostSendPoint(GamePoint loginType, string playerId, string account)
    {
        mCustomUrl ??= GlobalContext.appMgr.customUrl;
        reqId++;
        // An empty address means that the operator wants no reports.
        if (mCustomUrl == "")
            return;
        GlobalContext.httpManager.Post(reqId, mCustomUrl + REPORT_PATH, new Dictionary<string, string>
        {
            ["login_type"] = ((int)loginType).ToString(CultureInfo.InvariantCulture),
            ["player_id"] = playerId,
            ["account"] = account,
            // The server expects the device's ID under this name.
            ["ieme"] = App.DeviceId,
        });
    }
}
