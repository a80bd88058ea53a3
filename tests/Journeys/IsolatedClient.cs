using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Desktop;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// A whole client as one of several friends plays it. Whoever is outside calls its public operations, see <see cref="GameClient"/>:
/// they take and give only types of the platform.
/// </summary>
public sealed class IsolatedClient : IDisposable
{
    /// <summary>Metres from one's middle within which one is hidden in him.</summary>
    private const float BODY = 0.5f;

    private readonly Host mHost;
    private readonly List<string> mErrors = [];
    private int mAsked, mAnswered;
    private int mArrows = -1;
    private FightRecorder? mWitness;

    /// <param name="web">The address of the web server.</param>
    /// <param name="isAlone">He plays without a logic server.</param>
    public IsolatedClient(string package, string data, string web, bool isAlone)
    {
        Statics.Reset();
        GlobalConstant.IS_NETWORK = !isAlone;
        GlobalContext.webServer = web;
        mHost = new Host(new HostOptions { PackagePath = package, DataPath = data });
        // What else the client has to say would hide the errors.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        Log.Received += line =>
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception)
                mErrors.Add(line.Level is LogLevel.Exception ? line.Stack : line.Text);
        };
        // Nobody plays alone for slow frames, which show nothing here.
        PerformManager.LOW_FPS = -1;
        if (!FirstScene.Open())
            throw new InvalidDataException("The package isn't whole.");
    }

    private static SceneManager Scene => GlobalContext.sceneManager;

    /// <summary>The scene that shows, by its name.</summary>
    public string SceneName => Scenes.ActiveName;

    /// <summary>What has gone wrong here so far.</summary>
    public string Errors => string.Join('\n', mErrors);

    /// <summary>The hero's number on all clients, also while another rider carries and shows him; 0 before there is one.</summary>
    public long HeroId => Scene.OrNull()?.GetHeroData()?.id ?? 0;

    /// <summary>The place where the hero is.</summary>
    public int PlaceId => Scene.OrNull()?.GetSceneData().levelId ?? 0;

    /// <summary>She is there, and her player sees it.</summary>
    public bool IsInGame => HeroControl.IsGameVisible && Scene.OrNull()?.GetHeroData() is { } hero &&
        Scene.GetObjectById<HeroEntity>(hero.id) is { isActive: true } &&
        !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any();

    /// <summary>How many of its questions the server has answered.</summary>
    public int AnsweredPings => mAnswered;

    /// <summary>Somebody else can take the seat afterwards.</summary>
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
        mWitness?.RecordFrame();
    }

    /// <summary>From now on he takes note of what happens to these.</summary>
    public void StartRecording((string Name, long Id)[] fighters) => mWitness = FightRecorder.Start(fighters);

    /// <inheritdoc cref="FightRecorder.GetRecording"/>
    public Dictionary<string, string> GetRecording() => mWitness!.GetRecording();

    public void LogIn(int loginPort, int logicPort, string name, int calling)
    {
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        connection.loginServerPort = loginPort;
        connection.logicServerPort = logicPort;
        connection.user = connection.rolename = name;
        connection.prof = calling;
        KxLuaHelper.SetConnectParam(connection);
        KxLuaHelper.DoSchemeLoginGame();
    }

    public void Enter()
    {
        KxLuaHelper.DoSchemeEnterGame();
        ProtoHelper.RegProto("testReq", _ => mAnswered++);
    }

    /// <summary>Its answer comes after all that the server has told before.</summary>
    public void SendPing()
    {
        mAsked++;
        ProtoHelper.SendTestProto(0, 0, "");
    }

    /// <summary>
    /// Asks, unless he waits for an answer already or has no connection. Servers let those wait who ask too much, and then it comes
    /// with a later frame.
    /// </summary>
    public bool TrySendPing()
    {
        if (mAnswered < mAsked || !GlobalContext.networkManager.IsConnected())
            return false;
        SendPing();
        return true;
    }

    /// <summary>Takes what has arrived, without a frame.</summary>
    /// <returns>Whether all his questions are answered.</returns>
    public bool ReceiveMessages()
    {
        GlobalContext.networkManager.RecvData();
        return mAnswered >= mAsked;
    }

    /// <summary>Something lies over the game and asks the player how to go on.</summary>
    public bool IsQuestionOpen => SceneObject.Find("Windows/question") != null;

    /// <summary>From here on the server hears nothing of him.</summary>
    public void DropConnection()
    {
        GlobalContext.networkManager.DropConnection();
        mAsked = mAnswered;
    }

    /// <summary>One frame after a long time without any, of which the world sees little.</summary>
    public void StepAfterPause(float seconds) => mHost.Step(seconds, Math.Min(seconds, 1 / 3f));

    public void Press(int key, bool down) => Input.Simulate.Press((Key)key, down);

    public void RunScript(string script)
    {
        if (!GlobalContext.luaManager.Machine!.Run(script))
            throw new InvalidOperationException($"The script fails: {script}");
    }

    /// <summary>Those fighters who are to be in the picture now: who, where, in which state, and whether he is really there.</summary>
    public List<(long Id, Vector3 Place, int State, bool IsShown)> FindVisibleFighters(long[] fighters)
    {
        List<(long, Vector3, int, bool)> seen = [];
        foreach (long id in fighters)
            if (!Scene.IsHero(id) && Scene.GetEntityData(id) is FightData { isDead: false } data && !data.IsSoulState() &&
                Scene.GetObjectById<FightEntity>(id) is { } being && WindowHelper.IsInScreen(being.position))
                seen.Add((id, being.position, being.GetCurState(), being.isActive));
        return seen;
    }

    // What happens to the hero where his own client decides that.

    public void ThrowHero(float away, float seconds) => HeroControl.ThrowHero(away, seconds);

    /// <summary>On his own feet, well, and as he came.</summary>
    public void MoveHero(Vector3 place)
    {
        foreach (int buff in Enumerable.Range(1, 999).Where(buff => HeroControl.Data.buffData.IsHaveBuff(buff, 0)))
            HeroControl.Data.buffData.RemoveBuff(buff);
        HeroControl.ReviveHero();
        foreach (string pastime in (string[])[PropDefine.rideId, PropDefine.emoji])
            HeroControl.Data.coreProp.SetProp(pastime, 0);
        HeroControl.Hero.UpdateToPoint(place);
    }

    /// <summary>Somebody of a kind who only stands there. He is led by nobody.</summary>
    public long CreateMonster(int row, Vector3 place) => KxLuaWrapper.CreateEntity(EntityType.Monster, row, place.X, place.Y, place.Z);

    /// <summary>Somebody is seen on foot beside another one, or behind him on his horse, but not as both.</summary>
    public bool IsShownOnce(long id, long rider)
    {
        PlayerEntity being = Scene.GetObjectById<PlayerEntity>(id)!, other = Scene.GetObjectById<PlayerEntity>(rider)!;
        bool sits = CommonHelper.FindChild(other.transform, "passenger_archer").OrNull() is not null;
        return being.isActive ? !sits && Vector3.Distance(being.position, other.position) > BODY : sits;
    }

    /// <summary>How many arrows have flown here since this was asked first.</summary>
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

    /// <summary>Somebody as this client has him.</summary>
    /// <returns>Where he stands and looks, and all else by its name; no traits when he isn't to be seen.</returns>
    public (Vector3 Place, Vector3 Forward, Dictionary<string, string> Traits) GetEntityState(long id)
    {
        var traits = new Dictionary<string, string>();
        if (Scene.GetEntityData(id) is not PlayerData data || Scene.GetObjectById<PlayerEntity>(id) is not { } being)
            return (default, default, traits);
        PropData props = data.coreProp;
        bool isGuest = props.GetLongProp(PropDefine.driverId) != 0 && props.GetIntProp(PropDefine.passengerId, false) > 1;
        // Who isn't in the picture gets on and off when he comes into it.
        bool isRiding = data.isInHide ? props.GetIntProp(PropDefine.rideId, true) != 0 : data.isRide;
        traits["seat"] = isGuest ? $"behind {props.GetLongProp(PropDefine.driverId)}" : isRiding ? "horse" : "";
        if (isGuest)
        {
            // Whoever rides shows him.
            traits["stands there too"] = $"{being.isActive}";
            return (being.position, being.forward, traits);
        }
        if (!being.isActive && WindowHelper.IsInScreen(being.position))
            return (being.position, being.forward, []);
        // Who stands about plays with something now and then, each time another one.
        traits["does"] = $"{(being.IsStateOn(State.SHOW) ? State.STAND : being.GetCurState())}";
        traits["wears"] = string.Join(' ', data.outlook.headID, data.outlook.bodyID, data.outlook.rightWeaponID, data.outlook.curModel);
        traits["life"] = $"{props.GetLongProp(PropDefine.hp)} of {props.GetLongProp(PropDefine.hpMax)}{(data.isDead ? ", dead" : "")}";
        traits["blessings"] = string.Join(' ', Enumerable.Range(1, 999).Where(buff => data.buffData.IsHaveBuff(buff, 0)));
        traits["hidden"] = $"{data.IsHideState()}";
        return (being.position, being.forward, traits);
    }
}
