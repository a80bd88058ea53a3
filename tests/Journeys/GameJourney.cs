using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>
/// The base of tests that play the whole game, without a window, against servers that run in this process. Most tests call the functions
/// that the game's scripts call for the player.
/// </summary>
public abstract class GameJourney : Tests.WorldTest
{
    /// <summary>The channel: the store that published the game.</summary>
    protected const string CHANNEL = "publish";
    /// <summary>IDs of places.</summary>
    protected const int VALLEY = 1001, HOLLOW = 5001;
    /// <summary>The ID of a dancer's first skill.</summary>
    protected const int LUNGE = 101;

    /// <summary>Set when the servers stop, which ends the wait of <see cref="StopAnsweringLogins"/>.</summary>
    private readonly ManualResetEventSlim mAreServersStopping = new();
    private Sessions mSessions = null!;
    private LoginServer mLoginServer = null!;
    private LogicServer mLogicServer = null!;
    private CorruptingProxy? mCorruptingProxy;
    /// <summary>Seconds that have passed for the client but not for the logic server, which has longer steps.</summary>
    private float mPendingServerTime;

    protected GameJourney()
    {
        GlobalContext.isTestUpdate = true;
        if (Host.Options is { Window: false, PackagePath: { } package })
            Package.UseSmallImages(package);
        StartGameServers();
    }

    /// <summary>The ID of the place where the hero is, or 0 if there is none.</summary>
    protected static int CurrentPlace => GlobalContext.sceneManager.OrNull()?.GetSceneData().levelId ?? 0;

    protected static WebServer Web { get; private set; } = null!;

    /// <summary>The port to which <see cref="LogIn"/> connects. It is the logic server's, unless a test puts a proxy in between.</summary>
    protected int LogicPort { get; set; }

    protected override HostOptions Options
    {
        get
        {
            Web = new WebServer(CreateWebFolder(Folder)) { RecordsPaths = true };
            return new HostOptions
            {
                PackagePath = Package.CopyWithServer(Path.Combine(Folder, "package"), Web.Address),
                DataPath = Path.Combine(Folder, "data"),
            };
        }
    }

    protected override string StateDescription
    {
        get
        {
            string steps = string.Join(", ", GlobalContext.chainNodeMgr.OrNull()?.activeNodes ?? []);
            HeroData? hero = GlobalContext.sceneManager.OrNull()?.GetHeroData();
            string heroState = hero is null ? "" : $"; the hero: {Describe(hero)}";
            return $", at {steps}: {GlobalContext.progressInfo.error}{heroState}";
        }
    }

    /// <inheritdoc cref="HeroControl.FindNearby"/>
    protected static IEnumerable<T> FindNearby<T>() where T : EntityData => HeroControl.FindNearby<T>();

    /// <summary>Describes a fighter's state, position and health for a message.</summary>
    protected static string Describe(FightData fighter) =>
        $"{State.GetStateName(fighter.stateData.state)} at {fighter.coreData.position:F1} " +
        $"with {fighter.coreProp.GetLongProp(PropDefine.hp)} of {fighter.coreProp.GetLongProp(PropDefine.hpMax)}";

    /// <summary>Returns the folder of the web server, from which installed games update.</summary>
    /// <param name="folder">A temporary folder for a test that needs other files than the usual ones.</param>
    protected virtual string CreateWebFolder(string folder) => Package.WebFolder;

    public override void Dispose()
    {
        StopGameServers();
        base.Dispose();
        Web.Dispose();
    }

    protected override void OnWait() => HeroControl.RetryIfServerDoesNotAnswer();

    /// <summary>Starts the client, and waits for the login scene.</summary>
    /// <param name="onFrame">Called before each frame.</param>
    protected void StartGame(Action? onFrame = null)
    {
        Assert.True(FirstScene.Open());
        WaitForScene(GlobalConstant.SCENE_LOADING);
        Until(() =>
        {
            onFrame?.Invoke();
            return Scenes.ActiveName == GlobalConstant.SCENE_LOGIN;
        }, "the login scene");
        // Scripts have random numbers of their own. They must be the same in each run, too.
        GlobalContext.luaManager.Machine?.Run($"math.randomseed({SEED})");
    }

    /// <summary>Starts a login, as the login window does.</summary>
    /// <param name="role">The name of the hero that is created if the account has none.</param>
    /// <param name="calling">1 for a dancer, 2 for an archer.</param>
    protected void LogIn(string role = "Wren", int calling = 1)
    {
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        connection.loginServerPort = mLoginServer.Port;
        connection.logicServerPort = LogicPort;
        connection.user = "journey";
        connection.rolename = role;
        connection.prof = calling;
        KxLuaHelper.SetConnectParam(connection);
        KxLuaHelper.DoSchemeLoginGame();
    }

    /// <summary>Logs in, and enters the place where the hero was last. A new hero begins in the valley.</summary>
    protected void LogInAndEnter(string role = "Wren", int calling = 1)
    {
        LogIn(role, calling);
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        EnterWithRole();
        WaitForAnyPlace();
    }

    /// <summary>
    /// Enters the game with the role from <see cref="LogIn"/>, as the role window does. If the account has no roles, this one is created.
    /// </summary>
    protected static void EnterWithRole() => KxLuaHelper.DoSchemeEnterGame();

    /// <summary>Starts a single-player game, with everything near the hero that it can use.</summary>
    private protected HeroControl EnterSinglePlayer(int calling)
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter(calling: calling);
        WaitForHero();
        var control = new HeroControl(Host);
        control.Prepare();
        return control;
    }

    /// <summary>Requests to go to another place, as gates do. The hero arrives at the usual position there.</summary>
    protected static void RequestPlaceChange(int place) => KxLuaHelper.DoSchemeChangeScene(place, 0, 0, 0, 0);

    /// <summary>Waits until the player sees the place, and the hero stands in it.</summary>
    protected void WaitForHero() => Until(() => HeroControl.IsGameVisible &&
        GlobalContext.sceneManager.GetObjectById<HeroEntity>(HeroControl.Data.id) is { isActive: true }, "the hero");

    /// <summary>Waits until the hero has arrived in a certain place.</summary>
    protected void WaitForPlace(int place) => Until(() => place == CurrentPlace && HasArrived(), $"the place {place}");

    /// <summary>Waits until the hero has arrived in the place where it was last, or in the valley.</summary>
    protected void WaitForAnyPlace() => Until(HasArrived, "a place");

    private static bool HasArrived() => GlobalContext.sceneManager.OrNull()?.GetHeroData() is not null &&
        !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any();

    /// <summary>
    /// Breaks the connection, and does what a player does to go on: confirms the question whether to connect again, or logs in again. After
    /// that the hero is in a place.
    /// </summary>
    /// <param name="whileAsked">Called while the question is open.</param>
    protected void LoseConnectionAndReturn(Action? whileAsked = null)
    {
        bool isAsked = false;
        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnNetError, (long _) => isAsked = true);
        GlobalContext.networkManager.DropConnection();
        Until(() => isAsked || Scenes.ActiveName == GlobalConstant.SCENE_LOGIN, "the player's choice or the login");
        events.RemoveAll();

        if (isAsked)
        {
            // The question accepts keys only when its window has opened.
            Until(() => EventSystem.Current!.InputEnabled && SceneObject.Find("Windows/question") != null, "the question");
            whileAsked?.Invoke();
            Press(Key.Enter);
            Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any(), "the end of the reconnect");
        }
        if (Scenes.ActiveName == GlobalConstant.SCENE_LOGIN)
            LogInAndEnter();
        Assert.True(EventSystem.Current!.InputEnabled && GlobalContext.networkManager.IsConnected());
    }

    /// <summary>Leads the hero to a target, and attacks it from near. The test calls this in each frame of the fight.</summary>
    protected static void Attack(HeroEntity hero, FightData target)
    {
        const float ATTACK_DISTANCE = 2;
        Vector3 position = target.coreData.position;
        if (Vector3.Distance(hero.position, position) > ATTACK_DISTANCE)
            hero.MoveToPoint(position, isForce: false, isIngroneObstruct: false);
        else if (hero.IsStateOn(State.STAND) || hero.IsStateOn(State.RUN))
        {
            // The hero may look away from the target, because the scripts lead it out of a monster that it stood in.
            hero.FaceToPoint(position);
            hero.UseSkill(LUNGE, level: 1, target.id, isAutoNext: false);
        }
    }

    /// <summary>Adds another player in a place, whose requests the test sends itself.</summary>
    private protected Tests.Net.Bot AddPlayer(string name, int place) => new(mSessions, mLogicServer.Port, name, place);

    /// <summary>Opens a connection for an account, which may be the account of the game in this test.</summary>
    private protected Tests.Net.Bot ConnectBot(string account) => new(mSessions, mLogicServer.Port, account);

    /// <summary>From the next login on, the client connects through a proxy that can damage the server's messages.</summary>
    private protected CorruptingProxy CorruptServerMessages(int seed)
    {
        mCorruptingProxy = new CorruptingProxy(mSessions, mLogicServer.Port, seed);
        LogicPort = mCorruptingProxy.Port;
        return mCorruptingProxy;
    }

    /// <summary>Changes or reads the server's world, between two of its steps.</summary>
    private protected void ChangeServerWorld(Action<World> change) => mLogicServer.ChangeWorld(change);

    /// <summary>Adds players to the valley that the server controls itself.</summary>
    protected void AddServerPlayers(int count) => mLogicServer.AddBots(count);

    protected void WaitForScene(string name) => Until(() => Scenes.ActiveName == name, $"the scene \"{name}\"");

    /// <summary>Returns whether a window or a part of a window is there and visible.</summary>
    /// <param name="path">For example "valley/defeat". The window "valley" is the one of the open game, in all places.</param>
    protected static bool IsShown(string path) => SceneObject.Find("Windows/" + path).OrNull()?.ActiveInHierarchy == true;

    /// <summary>The chat messages and news at the edge of the open game.</summary>
    protected static string MessageText => SceneObject.Find("Windows/valley/messages/lines")!.GetComponent<Text>()!.Value;

    /// <summary>The line that is shown above the game for some seconds, or null if there is none.</summary>
    protected static string? HintText => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value;

    /// <summary>Waits until the client itself asks the player something, and returns the text.</summary>
    protected string WaitForQuestion()
    {
        Until(() => HeroControl.ClientQuestion is not null, "the question");
        Step(2);
        return HeroControl.ClientQuestion!;
    }

    /// <summary>Presses a key for one frame.</summary>
    protected void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        Step();
        Input.Simulate.Press(key, down: false);
        Step();
    }

    /// <summary>Touches the screen with a finger for one frame.</summary>
    protected void Tap(Vector2 position)
    {
        foreach (TouchPhase phase in (TouchPhase[])[TouchPhase.Began, TouchPhase.Ended])
        {
            Input.Simulate.Finger(1, position, phase);
            Step();
        }
    }

    /// <summary>Clicks the centre of an element of the interface.</summary>
    protected void Click(SceneObject element)
    {
        var transform = (RectTransform)element.Transform;
        Vector3 center = transform.TransformPoint(new Vector3(transform.Rect.Center, 0));
        Click(center.AsVector2());
    }

    /// <summary>Moves the mouse to a pixel, and presses the left button for one frame.</summary>
    protected void Click(Vector2 position)
    {
        Input.Simulate.Mouse(position);
        Step();
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        Step();
    }

    /// <summary>Starts new servers, which know no accounts and no roles.</summary>
    protected void StartGameServers()
    {
        string platform = File.ReadAllText(Path.Combine(Package.Folder, "platform.txt"));
        mSessions = new Sessions();
        mLoginServer = new LoginServer(mSessions, (string)JObject.Parse(platform)["defaultServerSign"]!);
        mLogicServer = new LogicServer(mSessions, hasClock: false, seed: SEED);
        LogicPort = mLogicServer.Port;
        Web.PublishServerList(mLoginServer, mLogicServer);
    }

    /// <summary>Lets the same time pass on the logic server as in the client. It has no clock of its own here.</summary>
    protected override void OnStep(float seconds)
    {
        mPendingServerTime += seconds;
        while (mPendingServerTime >= LogicServer.STEP_TIME)
        {
            mLogicServer.Step();
            mPendingServerTime -= LogicServer.STEP_TIME;
        }
        Tests.LoopbackEcho.WaitForRoundTrip();
    }

    /// <summary>Makes the login server accept connections but answer no login until it stops.</summary>
    protected void StopAnsweringLogins() => mLoginServer.CheckLogin = _ =>
    {
        mAreServersStopping.Wait();
        return 0;
    };

    protected void StopGameServers()
    {
        mAreServersStopping.Set();
        mCorruptingProxy?.Dispose();
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }
}
