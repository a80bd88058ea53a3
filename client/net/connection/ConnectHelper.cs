using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>Opens the connections to both servers and sends what arrives to its reader.</summary>
public static class ConnectHelper
{
    private const string LOCAL_HOST = "127.0.0.1";

    public static ConnectParams connectParams =
        new(LOCAL_HOST, 8001, LOCAL_HOST, 8888, "user", "1", "测试服", "rolename", 1, 999, "0");

    public static void ConnectLogin()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        // Those that the game runs itself are there before the next try.
        GlobalContext.platformManager.areServersWanted |= GlobalContext.platformManager.areServersGone;
        // The handshake of a connection that was lost can't go on in a new one.
        GlobalContext.loginManager.ResetParam(false);
        GlobalContext.networkManager.Open(
            connectParams.loginServer, connectParams.loginServerPort, OnRecvLogin, bLogin: true);
    }

    public static void ConnectLogic()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        // The first frame of a new connection is the server's answer to the handshake.
        GlobalContext.loginManager.isLogicConnected = false;
        GlobalContext.networkManager.Open(
            connectParams.logicServer, connectParams.logicServerPort, OnRecvLogic, bLogin: false,
            () => GlobalContext.protoManager.SendHandshake(connectParams.user, connectParams.GetDoor()));
    }

    public static void ShowNetworkError()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.appMgr.OnNetworkError();
    }

    /// <summary>So many seconds have passed; never, when playing alone.</summary>
    /// <param name="lastTime">By <see cref="Time.RealNow"/>, which no change of the local clock disturbs.</param>
    public static bool IsTimeOut(double lastTime, double overTime) =>
        GlobalConstant.IS_NETWORK && Time.RealNow - lastTime >= overTime;

    private static void OnRecvLogin(byte[] data) => Guard(GlobalContext.loginManager.OnRecvLogin, data);

    private static void OnRecvLogic(byte[] data) =>
        Guard(GlobalContext.loginManager.isLogicConnected
            ? GlobalContext.protoManager.RecvProto
            : GlobalContext.loginManager.OnRecvLogic, data);

    /// <summary>One message that can't be read must not keep the next ones waiting.</summary>
    private static void Guard(OnRecvDataEvent reader, byte[] data)
    {
        try
        {
            reader(data);
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
        }
    }
}
