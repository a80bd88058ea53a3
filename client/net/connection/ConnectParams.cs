using System.Globalization;

namespace Kestrun;

/// <summary>The servers to connect to, and the player's account and role. The scripts set them before each login.</summary>
public struct ConnectParams(
    string loginServer, int loginServerPort, string logicServer, int logicServerPort, string user, string serverId,
    string serverName, string rolename, int prof, int sceneId, string masterId)
{
    private const string SERVER_NAME_PREFIX = "server";

    public string loginServer = loginServer;
    public int loginServerPort = loginServerPort;
    public string logicServer = logicServer;
    public int logicServerPort = logicServerPort;
    public string user = user;
    public string serverId = serverId;
    public string serverName = serverName;
    public string rolename = rolename;
    public int prof = prof;
    public int sceneId = sceneId;
    /// <summary>The ID of the server into which the chosen server was merged; "0" if it wasn't merged.</summary>
    public string masterId = masterId;

    /// <summary>
    /// Returns the internal name of the chosen server. It is always read from
    /// <see cref="ConnectHelper.connectParams"/>, not from this copy.
    /// </summary>
    public readonly string GetDoor()
    {
        ref readonly ConnectParams chosen = ref ConnectHelper.connectParams;
        bool isMerged = int.Parse(chosen.masterId, CultureInfo.InvariantCulture) >= 1;
        return SERVER_NAME_PREFIX + (isMerged ? chosen.masterId : chosen.serverId);
    }

    [Given]
    public readonly void Log() => LogHelper.Warning(
        $"loginServer = {loginServer}\tloginServerPort = {loginServerPort}\tlogicServer = {logicServer}" +
        $"\tlogicServerPort = {logicServerPort}\tuser = {user}\tserverId = {serverId}\tserverName = {serverName}" +
        $"\trolename = {rolename}\tprof = {prof}\tsceneId = {sceneId}\tmasterId = {masterId}");
}
