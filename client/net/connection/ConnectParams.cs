using System.Globalization;

namespace Kestrun;

/// <summary>Where the client connects to, and as whom. The scripts set it before each login.</summary>
public struct ConnectParams(
    string loginServer, int loginServerPort, string logicServer, int logicServerPort, string user, string serverId,
    string serverName, string rolename, int prof, int sceneId, string masterId)
{
    private const string DOOR = "server";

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
    /// <summary>The server into which this one was merged; "0" for none.</summary>
    public string masterId = masterId;

    /// <summary>
    /// The name by which the servers know the chosen one. It is always that of the process's own record.
    /// </summary>
    public readonly string GetDoor()
    {
        ref readonly ConnectParams chosen = ref ConnectHelper.connectParams;
        bool isMerged = int.Parse(chosen.masterId, CultureInfo.InvariantCulture) >= 1;
        return DOOR + (isMerged ? chosen.masterId : chosen.serverId);
    }

    public readonly void Log() => LogHelper.Warning(
        $"loginServer = {loginServer}\tloginServerPort = {loginServerPort}\tlogicServer = {logicServer}" +
        $"\tlogicServerPort = {logicServerPort}\tuser = {user}\tserverId = {serverId}\tserverName = {serverName}" +
        $"\trolename = {rolename}\tprof = {prof}\tsceneId = {sceneId}\tmasterId = {masterId}");
}
