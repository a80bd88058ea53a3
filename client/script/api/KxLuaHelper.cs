using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>The scripts' toolbox: clocks, the flows of the game, and switches.</summary>
[Given]
public static partial class KxLuaHelper
{
    private const string LOGIN_GAME = "LoginGame";
    private const string ENTER_GAME = "EnterGame";
    private const long UNIX_EPOCH_TICKS = 621355968000000000;

    /// <summary>UTC, in milliseconds since 1970.</summary>
    public static long GetTimeTick() => (DateTime.UtcNow.Ticks - UNIX_EPOCH_TICKS) / TimeSpan.TicksPerMillisecond;

    /// <summary>The same in microseconds.</summary>
    public static long GetTimeTickInUs() => (DateTime.UtcNow.Ticks - UNIX_EPOCH_TICKS) / TimeSpan.TicksPerMicrosecond;

    /// <summary>How many milliseconds a message takes to the server.</summary>
    public static int GetDelayTime() =>
        GlobalConstant.IS_NETWORK && GlobalContext.protoManager != null ? GlobalContext.protoManager.delay : 0;

    /// <summary>Takes the hero to another place of the game.</summary>
    /// <param name="type">What for; only the server's business.</param>
    public static void DoSchemeChangeScene(int sceneId, float x, float y, float z, int type) =>
        GlobalContext.flowManager.ChangeScene(sceneId, ScriptArguments.Place(x, y, z), type, 0);

    /// <summary>Goes to the login server; a player whom the channel doesn't know goes back to the start.</summary>
    public static void DoSchemeLoginGame()
    {
        PlatformManager channel = GlobalContext.platformManager;
        if (!GlobalConstant.IS_NETWORK || channel.IsDefaultChannel() || channel.IsLogined())
        {
            StartChain(LOGIN_GAME);
            return;
        }

        LogHelper.Warning("sdk login failure...");
        GlobalContext.appMgr.Relogin(false);
    }

    /// <summary>Goes into the world; without a connection, back to the start.</summary>
    public static void DoSchemeEnterGame()
    {
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager.IsConnected())
        {
            StartChain(ENTER_GAME);
            return;
        }

        LogHelper.Warning("connect server failure...");
        GlobalContext.appMgr.Relogin(true);
    }

    /// <summary>Logs out and goes back to the login.</summary>
    public static void Relogin() => GlobalContext.appMgr.Relogin(true);

    /// <summary>Starts the client anew, in the next frame.</summary>
    public static void ReStart() => KxCoroutine.Execute(RestartSoon());

    /// <summary>Brings a lost connection back.</summary>
    public static void Reconnect() => GlobalContext.appMgr.Reconnect();

    /// <summary>Ends the connection.</summary>
    public static void Disconnect()
    {
        if (GlobalContext.networkManager != null)
            GlobalContext.networkManager.Disconnect();
    }

    /// <summary>How much the battery holds, in percent.</summary>
    public static int GetBatteryLevel() => GlobalContext.toolManager.batteryLevel;

    /// <summary>Whether the client's code came with an update, which it never does.</summary>
    public static bool IsDllMode() => false;

    /// <summary>Whether this client is for those who build the game.</summary>
    public static bool IsDebugMode() => GlobalConstant.IS_DEBUG_MODE;

    /// <summary>Whether the time of scripts is measured.</summary>
    public static bool IsLuaProfileEnabled() => ProfileHelper.enabled && ProfileHelper.profileLua;

    /// <summary>Whether this client can do something, by name.</summary>
    public static bool IsSettingOn(string name) => KxLuaSetting.IsOn(name);

    /// <summary>Whether it shows films.</summary>
    public static bool IsVideoOpen() => true;

    /// <summary>Whether things fly to whom they belong.</summary>
    public static bool IsNewLoot() => true;

    /// <summary>Writes a line into the log.</summary>
    public static void LogInfo(string text) => LogHelper.Info(text);

    /// <summary>The same for what may be wrong.</summary>
    public static void LogWarn(string text) => LogHelper.Warning(text);

    /// <summary>The same for what is wrong.</summary>
    public static void LogError(string text) => LogHelper.Error(text);

    /// <summary>A record for <see cref="KxLuaCore.SendData"/>.</summary>
    public static KxKeyValue CreateKVData(string key, object? value) => new(key, value);

    /// <summary>Runs a test case by its class's name, in debug mode.</summary>
    public static void RunCase(string className, string parameters)
    {
        if (GlobalConstant.IS_DEBUG_MODE && GlobalContext.caseManager != null)
            GlobalContext.caseManager.Run(className, parameters);
    }

    /// <summary>Ends the test case that runs.</summary>
    public static void StopCase()
    {
        if (GlobalConstant.IS_DEBUG_MODE && GlobalContext.caseManager != null)
            GlobalContext.caseManager.Stop(true);
    }

    private static void StartChain(string name)
    {
        // Another login would take the hero out of the place that already expects him.
        if (GlobalContext.flowManager != null && GlobalContext.flowManager.isRunning || GlobalContext.appMgr.isReturning ||
            GlobalContext.appMgr.isLoggingIn)
            LogHelper.Warning("the hero is on his way already.");
        // Between a session and the next start nobody is there who could go anywhere.
        else if (GlobalContext.luaManager == null)
            LogHelper.Warning("the game begins anew.");
        else
            GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [name]);
    }

    private static System.Collections.IEnumerator RestartSoon()
    {
        yield return null;
        GlobalContext.appMgr.Restart();
    }
}
