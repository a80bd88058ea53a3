using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Connects to the login server and the logic server, and passes received data to the right handler.</summary>
public static class ConnectHelper
{
    private const string LOCAL_HOST = "127.0.0.1";

    public static ConnectParams connectParams = new(
        loginServer: LOCAL_HOST, loginServerPort: 8001, logicServer: LOCAL_HOST, logicServerPort: 8888,
        user: "user", serverId: "1", serverName: "测试服", rolename: "rolename", prof: 1, sceneId: 999, masterId: "0");

    public static void ConnectLogin()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        // If the servers that the game runs itself have ended, request their restart, so that a later attempt can
        // succeed.
        if (GlobalContext.platformManager.areLocalServersDown)
            GlobalContext.platformManager.areLocalServersRequested = true;
        // Reset the handshake, but keep the session. An interrupted handshake can't continue over a new connection.
        GlobalContext.loginManager.ResetParam(isSessionDeleted: false);
        GlobalContext.networkManager.ConnectInBackground(
            connectParams.loginServer, connectParams.loginServerPort, OnRecvLogin, bLogin: true);
    }

    public static void ConnectLogic()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        // End the login of the last connection. Otherwise its time limit could end the new connection too, and the answer
        // to the new handshake would be read as a message.
        GlobalContext.loginManager.Stop();
        GlobalContext.networkManager.ConnectInBackground(
            connectParams.logicServer, connectParams.logicServerPort, OnRecvLogic, bLogin: false,
            () => GlobalContext.protoManager.SendHandshake(connectParams.user, connectParams.GetDoor()));
    }

    public static void ShowNetworkError()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.appMgr.OnNetworkError();
    }

    /// <summary>
    /// Returns whether a number of seconds has passed since a point in time. Always false in offline play.
    /// </summary>
    /// <param name="lastTime">
    /// The point in time, by <see cref="Time.RealNow"/>, which doesn't depend on the device's clock.
    /// </param>
    /// <param name="overTime">The number of seconds.</param>
    public static bool IsTimeOut(double lastTime, double overTime) =>
        GlobalConstant.IS_NETWORK && Time.RealNow - lastTime >= overTime;

    private static void OnRecvLogin(byte[] data) => CallHandlerAndLogErrors(GlobalContext.loginManager.OnRecvLogin, data);

    private static void OnRecvLogic(byte[] data)
    {
        if (GlobalContext.loginManager.isLogicConnected)
            CallHandlerAndLogErrors(GlobalContext.protoManager.RecvProto, data);
        else
            CallHandlerAndLogErrors(GlobalContext.loginManager.OnRecvLogic, data);
    }

    /// <summary>Calls a handler and logs its exceptions, so that an invalid message doesn't block the next ones.</summary>
    private static void CallHandlerAndLogErrors(OnRecvDataEvent handler, byte[] data)
    {
        try
        {
            handler(data);
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
        }
    }
}
