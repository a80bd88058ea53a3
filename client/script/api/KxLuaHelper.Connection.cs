namespace Kestrun;

/// <content>Where the client connects to, and as whom.</content>
public static partial class KxLuaHelper
{
    /// <summary>Chooses where the client connects to, and as whom.</summary>
    public static void SetConnectParam(ConnectParams value)
    {
        if (!GlobalContext.platformManager.IsDefaultChannel())
            value.user = GlobalContext.platformManager.GenUserId();
        if (value.user is null)
            throw new ArgumentException("the record names no user");
        ConnectHelper.connectParams = value;
        GlobalContext.logManager.InitLog(value.user);
    }

    /// <summary>A copy: changes count once they are set.</summary>
    public static ConnectParams GetConnectParam() => ConnectHelper.connectParams;
}
