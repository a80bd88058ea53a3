using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Tests;
using Kestrun.Data;
using Kestrun.Server;
using Kestrun.Tests;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>
/// Several whole clients and their servers in one process. In each frame the test waits until all clients and the server have received the
/// others' messages, so the results don't depend on how busy the machine is.
/// </summary>
internal sealed class MultiplayerGame : IDisposable
{
    private const float FRAME_TIME = 1 / 30f;
    /// <summary>
    /// The length of a frame while clients log in. Clients give up on a silent server after some seconds of their own clock, so this clock
    /// must run slowly enough for the servers of a busy machine.
    /// </summary>
    private const float LOGIN_FRAME_TIME = 0.01f;
    /// <summary>A hero may stand this many metres away from its real position on other clients.</summary>
    private const float POSITION_TOLERANCE = 0.5f;
    /// <summary>Degrees.</summary>
    private const float DIRECTION_TOLERANCE = 15;
    /// <summary>
    /// A wait fails only after this number of frames, even when the time is over. So it doesn't matter how long a busy machine takes for a
    /// frame.
    /// </summary>
    private const int MIN_FRAMES = 3600;
    private static readonly TimeSpan mTimeout = TimeSpan.FromSeconds(60);
    /// <summary>The server delays its replies to clients that send too many requests. A frame waits no longer than this for them.</summary>
    private static readonly TimeSpan mMaxReplyTime = TimeSpan.FromSeconds(2);

    private readonly TestFolder mFolder = new();
    private readonly Sessions mSessions = new();
    private readonly LoginServer mLoginServer;
    private readonly LogicServer mLogicServer;
    /// <summary>Delays the messages between the clients and the logic server. Null if they aren't delayed.</summary>
    private readonly SlowProxy? mProxy;
    private readonly WebServer mWebServer;
    private readonly List<GameClient> mClients = [];
    /// <summary>The monsters that <see cref="SetMonstersPresent"/> has taken out of the valley.</summary>
    private readonly List<Monster> mRemovedMonsters = [];
    private float mFrameTime = FRAME_TIME;
    /// <summary>Seconds that have passed for the clients but not for the logic server, which has longer steps.</summary>
    private float mPendingServerTime;

    /// <param name="seed">The seed of the server's random numbers, or null for other ones each time.</param>
    /// <param name="delay">Seconds that each message between a client and the logic server takes.</param>
    public MultiplayerGame(int? seed = null, float delay = 0)
    {
        string sign = (string)JObject.Parse(File.ReadAllText(Path.Combine(Stage.Package, "platform.txt")))["defaultServerSign"]!;
        mLoginServer = new LoginServer(mSessions, sign);
        mLogicServer = new LogicServer(mSessions, hasClock: false, seed: seed);
        mProxy = delay > 0 ? new SlowProxy(mLogicServer.Port, seed: 1) { Delay = delay } : null;
        mWebServer = new WebServer(Path.Combine(SamplePackage.Folder, Packer.Publisher.WEB));
        mWebServer.PublishServerList(mLoginServer, mLogicServer);
    }

    /// <param name="Calling">1 for a dancer, 2 for an archer.</param>
    /// <param name="IsSinglePlayer">True if the player isn't online, but in a valley without other players.</param>
    public sealed record Player(string Name, int Calling = 1, bool IsSinglePlayer = false);

    public IReadOnlyList<GameClient> Clients => mClients;

    /// <summary>Called after each frame.</summary>
    public Action? OnFrame { get; set; }

    private bool IsLoggingIn => mFrameTime == LOGIN_FRAME_TIME;

    public void Dispose()
    {
        mClients.ForEach(client => client.Dispose());
        mProxy?.Dispose();
        mLogicServer.Dispose();
        mLoginServer.Dispose();
        mWebServer.Dispose();
        mFolder.Dispose();
    }

    /// <summary>Starts a client, and enters the valley with a new hero.</summary>
    public GameClient Join(string name, int calling = 1) => Join([new(name, calling)])[0];

    /// <summary>Starts several clients at the same time, and enters the valley with new heroes.</summary>
    public GameClient[] Join(params Player[] players)
    {
        GameClient[] clients = [.. players.Select(player => new GameClient(
            player.Name, Stage.Package, Path.Combine(mFolder, player.Name), mWebServer.Address, player.IsSinglePlayer))];
        mClients.AddRange(clients);
        mFrameTime = LOGIN_FRAME_TIME;

        Until(() => clients.All(client => client.SceneName == GlobalConstant.SCENE_LOGIN), "the login");
        foreach ((GameClient client, Player player) in clients.Zip(players))
            client.LogIn(mLoginServer.Port, mProxy?.Port ?? mLogicServer.Port, player.Calling);
        Until(() => clients.All(client => client.SceneName == GlobalConstant.SCENE_LEVEL_CREATE), "the roles");
        Array.ForEach(clients, client => client.Enter());
        Until(() => clients.All(client => client.IsInGame), "the valley");

        mFrameTime = FRAME_TIME;
        return clients;
    }

    /// <summary>Adds players without a client, which the server controls itself.</summary>
    public void AddServerPlayers(int count) => mLogicServer.AddBots(count);

    /// <summary>Changes or reads the server's world, between two of its steps.</summary>
    public void ChangeServerWorld(Action<World> change) => mLogicServer.ChangeWorld(change);

    /// <summary>Returns the server's entity for a client's hero.</summary>
    public Hero GetServerHero(GameClient client)
    {
        Hero? hero = null;
        mLogicServer.ChangeWorld(world => hero = world.PlayerHeroes.Single(player => player.Name == client.Name));
        return hero!;
    }

    /// <summary>Takes all monsters out of the online valley, or puts them back.</summary>
    public void SetMonstersPresent(bool arePresent) => ChangeServerWorld(world =>
    {
        if (arePresent)
        {
            mRemovedMonsters.ForEach(world.StartPlace.Add);
            mRemovedMonsters.Clear();
            return;
        }
        mRemovedMonsters.AddRange(world.StartPlace.Entities.OfType<Monster>());
        mRemovedMonsters.ForEach(world.StartPlace.Remove);
    });

    /// <summary>Moves a client's hero, and resets it: it is alive and on foot, without buffs, and looks south.</summary>
    public void MoveHero(GameClient client, Vector3 position)
    {
        client.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({client.HeroId}, 'impart', 0)");
        if (client.SimulatesHero)
            client.MoveHero(position);
        if (!client.IsSinglePlayer)
            MoveHeroOnServer(client, position);
        client.RunScript("require('play.hero').turnTo(180)");
    }

    private void MoveHeroOnServer(GameClient client, Vector3 position)
    {
        Step();
        Hero hero = GetServerHero(client);
        ChangeServerWorld(_ =>
        {
            hero.Riding.GetOff();
            hero.IdleAction.Stop();
            hero.Buffs.RemoveAll();
            bool isRespawned = hero.Defeat.TryRespawn();
            if (isRespawned)
                hero.Place!.SendToViewers(hero, AoiMgr.AOIType.EntityRevive, _ => { });
            hero.Position = hero.Place!.Ground.FindNearest(position);
            hero.Place.SendToViewers(hero, AoiMgr.AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
        });
        Synchronize();
        Step(5);
    }

    /// <summary>Compares how a client shows its own hero with how another client shows it.</summary>
    /// <param name="other">The other client, or null to compare with the server.</param>
    /// <returns>A sentence that names the differences, or an empty text if there are none.</returns>
    public string DescribeDifference(GameClient client, GameClient? other)
    {
        var own = client.GetEntityState(client.HeroId);
        if (own.Properties.Count == 0)
            return $"{client.Name} doesn't see its own hero";
        var seen = other is null ? GetServerState(GetServerHero(client)) : other.GetEntityState(client.HeroId);

        // Other clients don't show the entity of a passenger, but a figure on the driver's horse, and they don't show a hidden hero.
        bool isPassenger = own.Properties[IsolatedClient.SEAT].StartsWith("behind", StringComparison.Ordinal);
        bool isShown = !isPassenger && own.Properties[IsolatedClient.IS_HIDDEN] == $"{false}";
        List<string> differences = [];
        float distance = ((own.Position - seen.Position) with { Y = 0 }).Length();
        float angle = Angles.GetAngle(own.Forward with { Y = 0 }, seen.Forward with { Y = 0 });
        if (isShown && seen.Properties.Count == 0)
            differences.Add("isn't shown");
        if (distance > POSITION_TOLERANCE && isShown)
            differences.Add($"is {distance:F2} m away");
        if (angle > DIRECTION_TOLERANCE && isShown)
            differences.Add($"is turned by {angle:F0}°");
        foreach ((string name, string value) in seen.Properties)
        {
            if (own.Properties[name] != value)
                differences.Add($"{name}: {value} and not {own.Properties[name]}");
        }
        return differences.Count == 0 ? "" : $"For {other?.Name ?? "the server"} {client.Name} {string.Join(", ", differences)}";
    }

    /// <summary>Returns what the server knows of a hero, in the form of <see cref="GameClient.GetEntityState"/>.</summary>
    private static (Vector3 Position, Vector3 Forward, Dictionary<string, string> Properties) GetServerState(Hero hero)
    {
        string seat = hero.Riding.SpeedFactor > 1 ? "horse" : "";
        if (hero.Riding.Driver is { } driver)
            seat = $"behind {driver.Id}";
        return (hero.Position, hero.Forward, new() { [IsolatedClient.SEAT] = seat });
    }

    /// <summary>Runs frames of all clients, and as much of the server's time as they last.</summary>
    public void Step(int frames = 1)
    {
        for (int i = 0; i < frames; i++)
        {
            foreach (GameClient client in mClients)
            {
                if (!client.IsPaused)
                    client.Step(mFrameTime);
            }
            mProxy?.Step(mFrameTime);
            ExchangeMessages();

            mPendingServerTime += mFrameTime;
            while (mPendingServerTime >= LogicServer.STEP_TIME)
            {
                mLogicServer.Step();
                ExchangeMessages();
                mPendingServerTime -= LogicServer.STEP_TIME;
            }
            OnFrame?.Invoke();
            // During a login, clients wait for threads of the servers, and give up after some seconds of their own clock.
            if (IsLoggingIn || mClients.Exists(client => client.IsReconnecting))
                LoopbackEcho.WaitForRoundTrip();
        }
    }

    /// <summary>
    /// Waits until the server has received everything from the clients in the game, and these everything from the server. Otherwise the
    /// result of a test would depend on when threads run.
    /// </summary>
    private void ExchangeMessages()
    {
        if (IsLoggingIn || mProxy != null)
            return;
        List<GameClient> waiting = mClients.FindAll(client =>
            client is { IsSinglePlayer: false, IsPaused: false, IsReconnecting: false } && client.TrySendPing());
        long start = Stopwatch.GetTimestamp();
        while (true)
        {
            waiting.RemoveAll(client => client.ReceiveMessages());
            if (waiting.Count == 0 || Stopwatch.GetElapsedTime(start) >= mMaxReplyTime)
                return;
            Thread.Yield();
        }
    }

    /// <summary>Runs frames until a condition holds.</summary>
    /// <param name="what">What the test waits for, for the message of a failure: "the roles".</param>
    public void Until(Func<bool> condition, string what)
    {
        long start = Stopwatch.GetTimestamp();
        int frames = 0;
        while (!condition())
        {
            Step();
            frames++;
            GameClient? failed = mClients.Find(client => client.Errors != "");
            if (failed is not null)
                throw new InvalidOperationException($"While {failed.Name} waited for {what}: {failed.Errors}");
            if (frames >= MIN_FRAMES && Stopwatch.GetElapsedTime(start) > mTimeout)
                throw new TimeoutException($"still waiting for {what}");
            Thread.Yield();
        }
    }

    /// <summary>Runs frames until all clients know everything that any player has done so far.</summary>
    public void Synchronize()
    {
        WaitForPings();
        mLogicServer.Step();
        WaitForPings();

        void WaitForPings()
        {
            GameClient[] online = [.. mClients.Where(client => !client.IsSinglePlayer)];
            int[] answeredBefore = [.. online.Select(client => client.AnsweredPings)];
            Array.ForEach(online, client => client.SendPing());
            Until(() => online.Zip(answeredBefore).All(pair => pair.First.AnsweredPings > pair.Second), "the servers");
        }
    }
}
