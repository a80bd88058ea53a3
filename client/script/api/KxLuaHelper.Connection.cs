namespace Kestrun;

/// <content>The server, the account and the hero for the next login.</content>
public static partial class KxLuaHelper
{
    /// <summary>Sets the server, the account and the hero for the next login.</summary>
    public static void SetConnectParam(ConnectParams value)
    {
        // Players of a store log in with their account there, so the script can't choose the user.
        if (!GlobalContext.platformManager.IsDefaultChannel())
            value.user = GlobalContext.platformManager.GenUserId();
        if (value.user is null)
            throw new ArgumentException("the connection parameters contain no user");
        ConnectHelper.connectParams = value;
        GlobalContext.logManager.InitLog(value.user);
    }

    /// <summary>
    /// Returns a copy of the current values. To change them, change the copy and pass it to SetConnectParam.
    /// </summary>
    public static ConnectParams GetConnectParam() => ConnectHelper.connectParams;
}
