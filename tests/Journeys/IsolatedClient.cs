using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// A whole game client that runs beside others in one process. A <see cref="GameClient"/> calls its public members by reflection, so
/// these use only types of .NET itself.
/// </summary>
public sealed class IsolatedClient : IDisposable
{
    // Names of properties that GetEntityState returns.
    /// <summary>"horse" for a rider, "behind" and the driver's ID for a passenger, and empty on foot.</summary>
    public const string SEAT = "seat";
    public const string STATE = "state";
    public const string IS_HIDDEN = "hidden";
    private const int MAX_BUFF_ID = 999;
    /// <summary>Two players with less than this many metres between them hide one another.</summary>
    private const float BODY_RADIUS = 0.5f;

    private readonly Host mHost;
    private readonly List<string> mErrors = [];
    private int mSentPings, mAnsweredPings;
    /// <summary>-1 until <see cref="CountArrows"/> is called for the first time.</summary>
    private int mArrows = -1;
    private FightRecorder? mRecorder;

    /// <param name="package">The folder of the packed game.</param>
    /// <param name="data">The folder for the client's own files.</param>
    /// <param name="web">The address of the web server.</param>
    /// <param name="isSinglePlayer">True if this client plays without a logic server.</param>
    public IsolatedClient(string package, string data, string web, bool isSinglePlayer)
    {
        Statics.Reset();
        GlobalConstant.IS_NETWORK = !isSinglePlayer;
        GlobalContext.webServer = web;
        mHost = new Host(new HostOptions { PackagePath = package, DataPath = data });
        // The client's other log lines would hide the errors.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        Log.Received += line =>
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception)
                mErrors.Add(line.Level is LogLevel.Exception ? line.Stack : line.Text);
        };
        // Slow frames must not make the client leave out entities or effects.
        PerformManager.LOW_FPS = -1;
        if (!FirstScene.Open())
            throw new InvalidDataException("The first scene can't be opened: the package is incomplete.");
    }

    private static SceneManager Scene => GlobalContext.sceneManager;

    /// <summary>The name of the engine's active scene.</summary>
    public string SceneName => Scenes.ActiveName;

    /// <summary>All errors that this client has logged so far.</summary>
    public string Errors => string.Join('\n', mErrors);

    /// <summary>The ID of this client's hero, which is the same on all clients. 0 before there is a hero.</summary>
    public long HeroId => Scene.OrNull()?.GetHeroData()?.id ?? 0;

    /// <summary>The ID of the place where the hero is, or 0 if there is none.</summary>
    public int PlaceId => Scene.OrNull()?.GetSceneData().levelId ?? 0;

    /// <summary>True if the hero stands in a place, and the player sees it.</summary>
    public bool IsInGame => HeroControl.IsGameVisible && Scene.OrNull()?.GetHeroData() is { } hero &&
        Scene.GetObjectById<HeroEntity>(hero.id) is { isActive: true } &&
        !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any();

    public int AnsweredPings => mAnsweredPings;

    /// <summary>Ends this client. After that, another one can start in the same assemblies.</summary>
    public void Dispose()
    {
        GlobalContext.Clean();
        StreamDataMananger.Instance.ClearData();
        mHost.Dispose();
        Statics.Reset();
    }

    public void Step(float seconds)
    {
        HeroControl.RetryIfServerDoesNotAnswer();
        mHost.Step(seconds);
        mRecorder?.RecordFrame();
    }

    /// <summary>Starts to record in each frame what this client shows of some entities.</summary>
    public void StartRecording((string Name, long Id)[] fighters) => mRecorder = FightRecorder.Start(fighters);

    /// <inheritdoc cref="FightRecorder.GetRecording"/>
    public Dictionary<string, string> GetRecording() => mRecorder!.GetRecording();

    public void LogIn(int loginPort, int logicPort, string name, int calling)
    {
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        connection.loginServerPort = loginPort;
        connection.logicServerPort = logicPort;
        connection.user = name;
        connection.rolename = name;
        connection.prof = calling;
        KxLuaHelper.SetConnectParam(connection);
        KxLuaHelper.DoSchemeLoginGame();
    }

    /// <summary>Enters the game with the hero, which is created if there is none yet.</summary>
    public void Enter()
    {
        KxLuaHelper.DoSchemeEnterGame();
        ProtoHelper.RegProto("testReq", _ => mAnsweredPings++);
    }

    /// <summary>Sends a request to the logic server. Its reply arrives after everything that the server has sent before.</summary>
    public void SendPing()
    {
        mSentPings++;
        ProtoHelper.SendTestProto(0, 0, "");
    }

    /// <summary>
    /// Sends a ping, unless a reply is still missing or the client isn't connected. The server delays the replies to clients that send too
    /// many requests, so a reply can take several frames.
    /// </summary>
    public bool TrySendPing()
    {
        if (mAnsweredPings < mSentPings || !GlobalContext.networkManager.IsConnected())
            return false;
        SendPing();
        return true;
    }

    /// <summary>Handles what has arrived from the server, without a frame.</summary>
    /// <returns>True if all pings are answered.</returns>
    public bool ReceiveMessages()
    {
        GlobalContext.networkManager.RecvData();
        return mAnsweredPings >= mSentPings;
    }

    /// <summary>True while a window asks the player how to go on.</summary>
    public bool IsQuestionOpen => SceneObject.Find("Windows/question") != null;

    /// <summary>Closes the connection to the logic server. Pings without a reply are forgotten.</summary>
    public void DropConnection()
    {
        GlobalContext.networkManager.DropConnection();
        mSentPings = mAnsweredPings;
    }

    /// <summary>
    /// Runs the first frame after a pause, in which the machine gave the client no time. For the game's world only a third of a second
    /// passes.
    /// </summary>
    /// <param name="seconds">The length of the pause.</param>
    public void StepAfterPause(float seconds) => mHost.Step(seconds, Math.Min(seconds, 1 / 3f));

    public void Press(int key, bool down) => Input.Simulate.Press((Key)key, down);

    public void RunScript(string script)
    {
        if (!GlobalContext.luaManager.Machine!.Run(script))
            throw new InvalidOperationException($"The script fails: {script}");
    }

    /// <summary>
    /// Returns those of some fighters that are alive and stand where this client's camera looks. Each has its ID, position and state, and
    /// whether the client really shows it.
    /// </summary>
    public List<(long Id, Vector3 Position, int State, bool IsShown)> FindVisibleFighters(long[] ids)
    {
        List<(long, Vector3, int, bool)> visible = [];
        foreach (long id in ids)
        {
            if (Scene.IsHero(id) || Scene.GetEntityData(id) is not FightData { isDead: false } data || data.IsSoulState())
                continue;
            FightEntity? fighter = Scene.GetObjectById<FightEntity>(id);
            if (fighter is not null && WindowHelper.IsInScreen(fighter.position))
                visible.Add((id, fighter.position, fighter.GetCurState(), fighter.isActive));
        }
        return visible;
    }

    /// <inheritdoc cref="HeroControl.ThrowHero"/>
    public void ThrowHero(float distance, float seconds) => HeroControl.ThrowHero(distance, seconds);

    /// <summary>
    /// Moves a hero that this client simulates, and resets it: it is alive and on foot, without buffs and without a gesture.
    /// </summary>
    public void MoveHero(Vector3 position)
    {
        foreach (int buff in Enumerable.Range(1, MAX_BUFF_ID).Where(buff => HeroControl.Data.buffData.IsHaveBuff(buff, 0)))
            HeroControl.Data.buffData.RemoveBuff(buff);
        HeroControl.ReviveHero();
        foreach (string activity in (string[])[PropDefine.rideId, PropDefine.emoji])
            HeroControl.Data.coreProp.SetProp(activity, 0);
        HeroControl.Hero.UpdateToPoint(position);
    }

    /// <summary>Creates a monster that only stands there, as neither scripts nor the server control it.</summary>
    /// <param name="row">The row of the table "monster".</param>
    /// <returns>Its ID.</returns>
    public long CreateMonster(int row, Vector3 position) =>
        KxLuaWrapper.CreateEntity(EntityType.Monster, row, position.X, position.Y, position.Z);

    /// <summary>
    /// Returns whether this client shows a player exactly once: either on foot beside the driver, or as a passenger on the driver's horse.
    /// </summary>
    public bool IsShownOnce(long playerId, long driverId)
    {
        PlayerEntity player = Scene.GetObjectById<PlayerEntity>(playerId)!;
        PlayerEntity driver = Scene.GetObjectById<PlayerEntity>(driverId)!;
        bool isPassenger = CommonHelper.FindChild(driver.transform, "passenger_archer").OrNull() is not null;
        if (!player.isActive)
            return isPassenger;
        return !isPassenger && Vector3.Distance(player.position, driver.position) > BODY_RADIUS;
    }

    /// <summary>Returns how many arrows this client has shown since the first call, which returns 0.</summary>
    public int CountArrows()
    {
        if (mArrows < 0)
        {
            mArrows = 0;
            Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
                mArrows += Scene.GetEntityData(id) is BulletData ? 1 : 0);
        }
        return mArrows;
    }

    /// <summary>Returns what this client knows and shows of a player.</summary>
    /// <returns>
    /// The position, the direction, and further properties by name. There are no properties if the player should be visible but isn't
    /// shown.
    /// </returns>
    public (Vector3 Position, Vector3 Forward, Dictionary<string, string> Properties) GetEntityState(long id)
    {
        var properties = new Dictionary<string, string>();
        if (Scene.GetEntityData(id) is not PlayerData data || Scene.GetObjectById<PlayerEntity>(id) is not { } player)
            return (default, default, properties);

        PropData coreProp = data.coreProp;
        long driverId = coreProp.GetLongProp(PropDefine.driverId);
        bool isPassenger = driverId != 0 && coreProp.GetIntProp(PropDefine.passengerId, false) > 1;
        if (isPassenger)
        {
            // The driver's entity shows its passenger, so the passenger's own entity must not be there.
            properties[SEAT] = $"behind {driverId}";
            properties["is shown separately"] = $"{player.isActive}";
            return (player.position, player.forward, properties);
        }
        if (!player.isActive && WindowHelper.IsInScreen(player.position))
            return (player.position, player.forward, properties);

        // A player outside the camera's view mounts and dismounts only when it comes into view. Until then, only the data has changed.
        bool isRiding = data.isInHide ? coreProp.GetIntProp(PropDefine.rideId, true) != 0 : data.isRide;
        properties[SEAT] = isRiding ? "horse" : "";
        // Each client chooses by itself when a standing player shows an idle motion.
        properties[STATE] = $"{(player.IsStateOn(State.SHOW) ? State.STAND : player.GetCurState())}";
        properties["equipment"] =
            string.Join(' ', data.outlook.headID, data.outlook.bodyID, data.outlook.rightWeaponID, data.outlook.curModel);
        properties["health"] =
            $"{coreProp.GetLongProp(PropDefine.hp)} of {coreProp.GetLongProp(PropDefine.hpMax)}{(data.isDead ? ", dead" : "")}";
        properties["buffs"] = string.Join(' ', Enumerable.Range(1, MAX_BUFF_ID).Where(buff => data.buffData.IsHaveBuff(buff, 0)));
        properties[IS_HIDDEN] = $"{data.IsHideState()}";
        return (player.position, player.forward, properties);
    }
}
