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
/// The base of journeys that play the whole client, without a window, against servers of their own. Most call what the
/// scripts would.
/// </summary>
public abstract class GameJourney : Tests.WorldTest
{
    protected const string CHANNEL = "publish";
    protected const int VALLEY = 1001, HOLLOW = 5001;
    protected const int LUNGE = 101;

    private readonly ManualResetEventSlim mStop = new();
    private Sessions mSessions = null!;
    private LoginServer mLoginServer = null!;
    private LogicServer mLogicServer = null!;
    private CorruptingProxy? mLiar;
    /// <summary>Seconds that have passed here and not yet on the server.</summary>
    private float mPendingServerTime;

    protected GameJourney()
    {
        GlobalContext.isTestUpdate = true;
        StartGameServers();
    }

    /// <summary>The place where the hero is.</summary>
    protected static int CurrentPlace => GlobalContext.sceneManager.OrNull()?.GetSceneData().levelId ?? 0;

    protected static WebServer Web { get; private set; } = null!;

    /// <summary>Where <see cref="LogIn"/> looks for the logic server.</summary>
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

    protected override string StateDescription =>
        $", at {string.Join(", ", GlobalContext.chainNodeMgr.OrNull()?.activeNodes ?? [])}: {GlobalContext.progressInfo.error}" +
        (GlobalContext.sceneManager.OrNull()?.GetHeroData() is { } hero ? $"; the hero: {Describe(hero)}" : "");

    /// <summary>Those of a kind whom the hero's client knows to be near him.</summary>
    protected static IEnumerable<T> FindNearby<T>() where T : EntityData => HeroControl.FindNearby<T>();

    /// <summary>Where he is and what he does, for messages.</summary>
    protected static string Describe(FightData fighter) =>
        $"{State.GetStateName(fighter.stateData.state)} at {fighter.coreData.position:F1} " +
        $"with {fighter.coreProp.GetLongProp(PropDefine.hp)} of {fighter.coreProp.GetLongProp(PropDefine.hpMax)}";

    /// <summary>What installed games update from.</summary>
    /// <param name="folder">Gone after the journey.</param>
    protected virtual string CreateWebFolder(string folder) => Package.WebFolder;

    public override void Dispose()
    {
        StopGameServers();
        base.Dispose();
        Web.Dispose();
    }

    protected override void OnWait() => HeroControl.RetryIfServerDoesNotAnswer();

    /// <param name="eachFrame">Looks on.</param>
    protected void StartGame(Action? eachFrame = null)
    {
        Assert.True(FirstScene.Open());
        WaitForScene(GlobalConstant.SCENE_LOADING);
        Until(() =>
        {
            eachFrame?.Invoke();
            return Scenes.ActiveName == GlobalConstant.SCENE_LOGIN;
        }, "the login scene");
        // Scripts draw by themselves.
        GlobalContext.luaManager.Machine?.Run($"math.randomseed({SEED})");
    }

    /// <summary>What the login window does.</summary>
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

    /// <summary>Logs in and goes to wherever the hero was last.</summary>
    protected void LogInAndEnter(string role = "Wren", int calling = 1)
    {
        LogIn(role, calling);
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        KxLuaHelper.DoSchemeEnterGame();
        WaitForPlace(null);
    }

    /// <summary>Plays alone, with all at hand that one can use.</summary>
    private protected HeroControl EnterSinglePlayer(int calling)
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter(calling: calling);
        HeroEntity? Own() => GlobalContext.sceneManager.GetObjectById<HeroEntity>(HeroControl.Data.id);
        Until(() => HeroControl.IsGameVisible && Own() is { isActive: true }, "the hero");
        var control = new HeroControl(Host);
        control.Prepare();
        return control;
    }

    /// <param name="place">Null for any.</param>
    protected void WaitForPlace(int? place) => Until(
        () => GlobalContext.sceneManager.OrNull()?.GetHeroData() is not null && CurrentPlace == (place ?? CurrentPlace) &&
            !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any(),
        $"the place {place}");

    /// <summary>Breaks the connection. The player wants to go on, and is in a place again afterwards.</summary>
    /// <param name="meanwhile">Happens behind the question.</param>
    protected void LoseConnectionAndReturn(Action? meanwhile = null)
    {
        bool isAsked = false;
        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnNetError, (long _) => isAsked = true);
        GlobalContext.networkManager.DropConnection();
        Until(() => isAsked || Scenes.ActiveName == GlobalConstant.SCENE_LOGIN, "the player's choice or the login");
        events.RemoveAll();
        if (isAsked)
        {
            // Where he can press it.
            Until(() => EventSystem.Current!.InputEnabled && SceneObject.Find("Windows/question") != null, "the question");
            meanwhile?.Invoke();
            Press(Key.Enter);
            Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any(), "the end of the reconnect");
        }
        if (Scenes.ActiveName == GlobalConstant.SCENE_LOGIN)
            LogInAndEnter();
        Assert.True(EventSystem.Current!.InputEnabled && GlobalContext.networkManager.IsConnected());
    }

    /// <summary>In each frame: he goes to somebody, and strikes at him from near.</summary>
    protected static void Attack(HeroEntity hero, FightData target)
    {
        Vector3 place = target.coreData.position;
        if (Vector3.Distance(hero.position, place) > 2)
            hero.MoveToPoint(place, false, false);
        else if (hero.IsStateOn(State.STAND) || hero.IsStateOn(State.RUN))
        {
            // As the scripts do, which may have led him out of a body that he stood in, with his back to it.
            hero.FaceToPoint(place);
            hero.UseSkill(LUNGE, 1, target.id, false);
        }
    }

    /// <summary>Another player comes to a place.</summary>
    private protected Tests.Net.Bot AddPlayer(string name, int place) => new(mSessions, mLogicServer.Port, name, place);

    /// <summary>Another connection of an account.</summary>
    private protected Tests.Net.Bot ConnectBot(string account) => new(mSessions, mLogicServer.Port, account);

    /// <summary>From the next login on, somebody changes what the logic server says.</summary>
    private protected CorruptingProxy CorruptServerMessages(int seed)
    {
        mLiar = new CorruptingProxy(mSessions, mLogicServer.Port, seed);
        LogicPort = mLiar.Port;
        return mLiar;
    }

    /// <summary>Lets the server do something that it wouldn't by itself.</summary>
    private protected void ChangeServerWorld(Action<World> change) => mLogicServer.ChangeWorld(change);

    /// <summary>So many players fill the valley, whom the server plays itself.</summary>
    protected void AddServerPlayers(int count) => mLogicServer.AddBots(count);

    protected void WaitForScene(string name) => Until(() => Scenes.ActiveName == name, $"the scene \"{name}\"");

    /// <param name="part">Of a window, or all of it: "valley/defeat".</param>
    protected static bool IsShown(string part) => SceneObject.Find("Windows/" + part).OrNull()?.ActiveInHierarchy == true;

    /// <summary>What stands at the edge of the game.</summary>
    protected static string MessageText => SceneObject.Find("Windows/valley/messages/lines")!.GetComponent<Text>()!.Value;

    /// <returns>What it says.</returns>
    protected string WaitForQuestion()
    {
        Until(() => HeroControl.ClientQuestion is not null, "the question");
        Step(2);
        return HeroControl.ClientQuestion!;
    }

    protected void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        Step();
        Input.Simulate.Press(key, down: false);
        Step();
    }

    /// <summary>With a finger.</summary>
    protected void Tap(Vector2 place)
    {
        foreach (TouchPhase phase in (TouchPhase[])[TouchPhase.Began, TouchPhase.Ended])
        {
            Input.Simulate.Finger(1, place, phase);
            Step();
        }
    }

    protected void Click(SceneObject element)
    {
        var part = (RectTransform)element.Transform;
        Vector3 middle = part.TransformPoint(new Vector3(part.Rect.Center, 0));
        Click(new Vector2(middle.X, middle.Y));
    }

    protected void Click(Vector2 place)
    {
        Input.Simulate.Mouse(place);
        Step();
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        Step();
    }

    /// <summary>With a world in which nobody has any role.</summary>
    protected void StartGameServers()
    {
        string platform = File.ReadAllText(Path.Combine(Package.Folder, "platform.txt"));
        mSessions = new Sessions();
        mLoginServer = new LoginServer(mSessions, (string)JObject.Parse(platform)["defaultServerSign"]!);
        mLogicServer = new LogicServer(mSessions, hasClock: false, seed: SEED);
        LogicPort = mLogicServer.Port;
        Web.PublishServerList(mLoginServer, mLogicServer);
    }

    /// <summary>Frames here take less time than they show, and the server must know no other time than the client.</summary>
    protected override void OnStep(float seconds)
    {
        for (mPendingServerTime += seconds; mPendingServerTime >= LogicServer.STEP_TIME; mPendingServerTime -= LogicServer.STEP_TIME)
            mLogicServer.Step();
        Tests.LoopbackEcho.WaitForRoundTrip();
    }

    /// <summary>The login server takes everybody's name, and says nothing more until it stops.</summary>
    protected void StopAnsweringLogins() => mLoginServer.CheckLogin = _ =>
    {
        mStop.Wait();
        return 0;
    };

    protected void StopGameServers()
    {
        mStop.Set();
        mLiar?.Dispose();
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }
}
