using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>General functions for scripts: clocks, login, settings, the log, files and assets.</summary>
[Given]
public static partial class KxLuaHelper
{
    private const string LOGIN_GAME = "LoginGame";
    private const string ENTER_GAME = "EnterGame";
    private const long UNIX_EPOCH_TICKS = 621355968000000000;

    /// <summary>Returns the UTC time in milliseconds since 1970.</summary>
    public static long GetTimeTick() => (DateTime.UtcNow.Ticks - UNIX_EPOCH_TICKS) / TimeSpan.TicksPerMillisecond;

    /// <summary>Returns the UTC time in microseconds since 1970.</summary>
    public static long GetTimeTickInUs() => (DateTime.UtcNow.Ticks - UNIX_EPOCH_TICKS) / TimeSpan.TicksPerMicrosecond;

    /// <summary>Returns the time in milliseconds that a message takes to the server.</summary>
    public static int GetDelayTime() =>
        GlobalConstant.IS_NETWORK && GlobalContext.protoManager != null ? GlobalContext.protoManager.delay : 0;

    /// <summary>
    /// Moves the hero to another place. In single-player games, the type is 0 for the place's entrance, or 1 for the
    /// position.
    /// </summary>
    /// <param name="type">Online, the server decides what this number means.</param>
    public static void DoSchemeChangeScene(int sceneId, float x, float y, float z, int type) =>
        GlobalContext.flowManager.ChangeScene(sceneId, ScriptArguments.CheckPosition(x, y, z), type, dungeonId: 0);

    /// <summary>
    /// Logs in to the game server. If the player must first log in to a store, the client goes back to the start
    /// instead.
    /// </summary>
    public static void DoSchemeLoginGame()
    {
        // A "scheme" is a chain of steps. This one begins when the player is logged in to the channel, which is the store
        // that has published the game. The default channel has no accounts, so it needs no login.
        PlatformManager channel = GlobalContext.platformManager;
        if (!GlobalConstant.IS_NETWORK || channel.IsDefaultChannel() || channel.IsLogined())
        {
            StartChain(LOGIN_GAME);
            return;
        }

        LogHelper.Warning("sdk login failure...");
        GlobalContext.appMgr.Relogin(bReset: false);
    }

    /// <summary>
    /// Enters the game with the chosen hero. If there is no connection, the client goes back to the start instead.
    /// </summary>
    public static void DoSchemeEnterGame()
    {
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager.IsConnected())
        {
            StartChain(ENTER_GAME);
            return;
        }

        LogHelper.Warning("connect server failure...");
        GlobalContext.appMgr.Relogin(bReset: true);
    }

    /// <summary>Logs out and goes back to the login.</summary>
    public static void Relogin() => GlobalContext.appMgr.Relogin(bReset: true);

    /// <summary>Restarts the client in the next frame.</summary>
    public static void ReStart() => KxCoroutine.Execute(RestartInNextFrame());

    /// <summary>Restores a lost connection.</summary>
    public static void Reconnect() => GlobalContext.appMgr.Reconnect();

    /// <summary>Closes the connection.</summary>
    public static void Disconnect()
    {
        if (GlobalContext.networkManager != null)
            GlobalContext.networkManager.Disconnect();
    }

    /// <summary>Returns the charge of the battery in percent.</summary>
    public static int GetBatteryLevel() => GlobalContext.toolManager.batteryLevel;

    /// <summary>Always false. It would be true if the client's code came with an update.</summary>
    public static bool IsDllMode() => false;

    /// <summary>True if the client is in debug mode, which is for developers.</summary>
    public static bool IsDebugMode() => GlobalConstant.IS_DEBUG_MODE;

    /// <summary>True if the running time of scripts is measured.</summary>
    public static bool IsLuaProfileEnabled() => ProfileHelper.enabled && ProfileHelper.profileLua;

    /// <summary>
    /// True if the client supports something, such as "SCENE_MASK". "KxLuaSetting.cs" lists the names.
    /// </summary>
    public static bool IsSettingOn(string name) => KxLuaSetting.IsOn(name);

    /// <summary>Always true: the client can play videos.</summary>
    public static bool IsVideoOpen() => true;

    /// <summary>Always true: loot flies to the player who gets it.</summary>
    public static bool IsNewLoot() => true;

    /// <summary>Writes a text to the log.</summary>
    public static void LogInfo(string text) => LogHelper.Info(text);

    /// <summary>Writes a warning to the log.</summary>
    public static void LogWarn(string text) => LogHelper.Warning(text);

    /// <summary>Writes an error to the log.</summary>
    public static void LogError(string text) => LogHelper.Error(text);

    /// <summary>Creates the data for <see cref="KxLuaCore.SendData"/>.</summary>
    public static KxKeyValue CreateKVData(string key, object? value) => new(key, value);

    /// <summary>Runs a test case by the name of its class. Works only in debug mode.</summary>
    public static void RunCase(string className, string parameters)
    {
        if (GlobalConstant.IS_DEBUG_MODE && GlobalContext.caseManager != null)
            GlobalContext.caseManager.Run(className, parameters);
    }

    /// <summary>Stops the current test case. Works only in debug mode.</summary>
    public static void StopCase()
    {
        if (GlobalConstant.IS_DEBUG_MODE && GlobalContext.caseManager != null)
            GlobalContext.caseManager.Stop(force: true);
    }

    /// <summary>Starts a chain of steps, "LoginGame" or "EnterGame", unless the player can't log in or enter now.</summary>
    private static void StartChain(string name)
    {
        // A second login would remove the hero from the map that the first one is about to enter.
        bool isSceneChanging = GlobalContext.flowManager != null && GlobalContext.flowManager.isRunning;
        if (isSceneChanging || GlobalContext.appMgr.isReconnectChainActive || GlobalContext.appMgr.isLoggingIn)
        {
            LogHelper.Warning("the player is already entering the game.");
            return;
        }
        // Between the end of a session and the next start, no player is logged in who could enter the game.
        if (GlobalContext.luaManager == null)
        {
            LogHelper.Warning("the client is restarting, so the player can't enter the game now.");
            return;
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [name]);
    }

    private static System.Collections.IEnumerator RestartInNextFrame()
    {
        yield return null;
        GlobalContext.appMgr.Restart();
    }
}
