namespace Kestrun;

/// <content>The server and the user of the connection.</content>
public static partial class KxLuaHelper
{
    /// <summary>Sets the connection parameters: the server and the user for the next connection.</summary>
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
    /// Returns a copy of the connection parameters. Changes to the copy have no effect until SetConnectParam gets it.
    /// </summary>
    public static ConnectParams GetConnectParam() => ConnectHelper.connectParams;
}
