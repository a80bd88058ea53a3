using System.Globalization;
using Engine;

namespace Kestrun;

/// <summary>How far players come between starting the game and playing it.</summary>
public enum GamePoint
{
    Activation = 1,
    Zip = 2,
    ShowSdk = 3,
    LoginSdk = 4,
    LoginServer = 5,
    CreateSuccess = 13,
}

/// <summary>Reports to the operator how far players come. Nobody waits for the answers.</summary>
public static class HttpHelper
{
    private const string REPORT_PATH = "/api/convert";

    /// <summary>As known at the first report; a later change isn't taken up.</summary>
    private static string? mCustomUrl;

    private static int reqId = 10000000;

    public static void PostSendPoint(GamePoint loginType, string playerId, string account)
    {
        mCustomUrl ??= GlobalContext.appMgr.customUrl;
        reqId++;
        // Not every operator wants to know.
        if (mCustomUrl == "")
            return;
        GlobalContext.httpManager.Post(reqId, mCustomUrl + REPORT_PATH, new Dictionary<string, string>
        {
            ["login_type"] = ((int)loginType).ToString(CultureInfo.InvariantCulture),
            ["player_id"] = playerId,
            ["account"] = account,
            ["ieme"] = App.DeviceId,
        });
    }
}
