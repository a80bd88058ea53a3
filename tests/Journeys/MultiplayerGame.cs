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
/// Whole clients in one world, and its servers. All keep pace with one another, however busy the machine is.
/// </summary>
internal sealed class MultiplayerGame : IDisposable
{
    private const float FRAME = 1 / 30f;
    /// <summary>Clients bear no long silence on the way in, and a busy machine's servers need their time.</summary>
    private const float SHORT_FRAME = 0.01f;
    /// <summary>Metres and degrees by which somebody may stand elsewhere on another's screen.</summary>
    private const float MOST_AWAY = 0.5f;
    private const float MOST_TURNED = 15;
    private static readonly TimeSpan mPatience = TimeSpan.FromSeconds(60);
    /// <summary>For somebody whom the server lets wait, because he has asked for too much.</summary>
    private static readonly TimeSpan mLongestPause = TimeSpan.FromSeconds(2);

    private readonly TestFolder mFolder = new();
    private readonly Sessions mSessions = new();
    private readonly LoginServer mLogin;
    private readonly LogicServer mLogic;
    /// <summary>Between it and the clients; null when they are beside it.</summary>
    private readonly SlowProxy? mRoad;
    private readonly WebServer mWeb;
    private readonly List<GameClient> mAll = [];
    /// <summary>Those who were sent away.</summary>
    private readonly List<Monster> mBeasts = [];
    private float mFrame = FRAME;
    private float mOwed;

    /// <param name="seed">Of all that chance decides on the server.</param>
    /// <param name="delay">Seconds that each message takes.</param>
    public MultiplayerGame(int? seed = null, float delay = 0)
    {
        string sign = (string)JObject.Parse(File.ReadAllText(Path.Combine(Stage.Package, "platform.txt")))["defaultServerSign"]!;
        mLogin = new LoginServer(mSessions, sign);
        mLogic = new LogicServer(mSessions, hasClock: false, seed: seed);
        mRoad = delay > 0 ? new SlowProxy(mLogic.Port, seed: 1) { Delay = delay } : null;
        mWeb = new WebServer(Path.Combine(SamplePackage.Folder, Packer.Publisher.WEB));
        mWeb.PublishServerList(mLogin, mLogic);
    }

    /// <param name="IsSinglePlayer">He comes into a valley of his own.</param>
    public sealed record Player(string Name, int Calling = 1, bool IsSinglePlayer = false);

    public IReadOnlyList<GameClient> Clients => mAll;

    /// <summary>Looks on in each frame.</summary>
    public Action? OnFrame { get; set; }

    public void Dispose()
    {
        mAll.ForEach(friend => friend.Dispose());
        mRoad?.Dispose();
        mLogic.Dispose();
        mLogin.Dispose();
        mWeb.Dispose();
        mFolder.Dispose();
    }

    /// <summary>Somebody new comes into the valley.</summary>
    public GameClient Join(string name, int calling = 1) => Join([new(name, calling)])[0];

    /// <summary>Several come at the same time.</summary>
    public GameClient[] Join(params Player[] players)
    {
        GameClient[] friends = [.. players.Select(player =>
            new GameClient(player.Name, Stage.Package, Path.Combine(mFolder, player.Name), mWeb.Address, player.IsSinglePlayer))];
        mAll.AddRange(friends);
        mFrame = SHORT_FRAME;
        Until(() => friends.All(friend => friend.SceneName == GlobalConstant.SCENE_LOGIN), "the login");
        foreach ((GameClient friend, Player player) in friends.Zip(players))
            friend.LogIn(mLogin.Port, mRoad?.Port ?? mLogic.Port, player.Calling);
        Until(() => friends.All(friend => friend.SceneName == GlobalConstant.SCENE_LEVEL_CREATE), "the roles");
        Array.ForEach(friends, friend => friend.Enter());
        Until(() => friends.All(friend => friend.IsInGame), "the valley");
        mFrame = FRAME;
        return friends;
    }

    /// <summary>So many further players come, whom the server plays itself.</summary>
    public void AddServerPlayers(int count) => mLogic.AddBots(count);

    /// <summary>Does something in the server's world.</summary>
    public void ChangeServerWorld(Action<World> change) => mLogic.ChangeWorld(change);

    /// <summary>Somebody's hero, as the server has him.</summary>
    public Hero GetServerHero(GameClient friend)
    {
        Hero? hero = null;
        mLogic.ChangeWorld(world => hero = world.PlayerHeroes.Single(player => player.Name == friend.Name));
        return hero!;
    }

    /// <summary>The beasts of the valley are there, or leave everybody in peace.</summary>
    public void SetMonstersPresent(bool areThere) => ChangeServerWorld(world =>
    {
        if (areThere)
        {
            mBeasts.ForEach(world.StartPlace.Add);
            mBeasts.Clear();
            return;
        }
        mBeasts.AddRange(world.StartPlace.Entities.OfType<Monster>());
        mBeasts.ForEach(world.StartPlace.Remove);
    });

    /// <summary>Puts somebody there, on his feet and well, as he came.</summary>
    public void MoveHero(GameClient friend, Vector3 place)
    {
        friend.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({friend.HeroId}, 'impart', 0)");
        if (friend.SimulatesHero)
            friend.MoveHero(place);
        if (!friend.IsSinglePlayer)
            PutOnline(friend, place);
        friend.RunScript("require('play.hero').turnTo(180)");
    }

    private void PutOnline(GameClient friend, Vector3 place)
    {
        Step();
        Hero hero = GetServerHero(friend);
        ChangeServerWorld(_ =>
        {
            hero.Riding.GetOff();
            hero.IdleAction.Stop();
            hero.Buffs.RemoveAll();
            if (hero.Defeat.TryRespawn())
                hero.Place!.SendToViewers(hero, AoiMgr.AOIType.EntityRevive, _ => { });
            hero.Position = hero.Place!.Ground.FindNearest(place);
            hero.Place.SendToViewers(hero, AoiMgr.AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
        });
        Synchronize();
        Step(5);
    }

    /// <summary>In what somebody as others have him differs from how he has himself; nothing when all is the same.</summary>
    /// <param name="other">Null for the server.</param>
    public string DescribeDifference(GameClient friend, GameClient? other)
    {
        var own = friend.GetEntityState(friend.HeroId);
        if (own.Traits.Count == 0)
            return $"{friend.Name} doesn't see himself";
        var seen = other?.GetEntityState(friend.HeroId) ?? Know(GetServerHero(friend));
        // Somebody else has him on his horse, or he hides.
        bool isShown = !own.Traits["seat"].StartsWith("behind", StringComparison.Ordinal) && own.Traits["hidden"] == $"{false}";
        List<string> wrong = [];
        float away = ((own.Place - seen.Place) with { Y = 0 }).Length();
        float turn = Angles.GetAngle(own.Forward with { Y = 0 }, seen.Forward with { Y = 0 });
        if (isShown && seen.Traits.Count == 0)
            wrong.Add("isn't seen");
        if (away > MOST_AWAY && isShown)
            wrong.Add($"is {away:F2} m away");
        if (turn > MOST_TURNED && isShown)
            wrong.Add($"is turned by {turn:F0}°");
        foreach ((string name, string value) in seen.Traits)
            if (own.Traits[name] != value)
                wrong.Add($"{name}: {value} and not {own.Traits[name]}");
        return wrong.Count == 0 ? "" : $"For {other?.Name ?? "the server"} {friend.Name} {string.Join(", ", wrong)}";
    }

    /// <summary>What the server has of him. It doesn't know what he does.</summary>
    private static (Vector3 Place, Vector3 Forward, Dictionary<string, string> Traits) Know(Hero hero)
    {
        string seat = hero.Riding.Rider is { } rider ? $"behind {rider.Id}" : hero.Riding.SpeedFactor > 1 ? "horse" : "";
        return (hero.Position, hero.Forward, new() { ["seat"] = seat });
    }

    public void Step(int frames = 1)
    {
        for (int i = 0; i < frames; i++)
        {
            foreach (GameClient friend in mAll)
                if (!friend.IsPaused)
                    friend.Step(mFrame);
            mRoad?.Step(mFrame);
            KeepPace();
            for (mOwed += mFrame; mOwed >= LogicServer.STEP_TIME; mOwed -= LogicServer.STEP_TIME)
            {
                mLogic.Step();
                KeepPace();
            }
            OnFrame?.Invoke();
            // On the way in, threads give the answers, for which a client waits only so many of its own seconds.
            if (mFrame == SHORT_FRAME || mAll.Exists(friend => friend.IsReconnecting))
                LoopbackEcho.WaitForRoundTrip();
        }
    }

    /// <summary>
    /// Who is in the game hears of all that the others have just done, and the server of all that he has, however busy the machine is:
    /// otherwise its threads would decide what comes of it.
    /// </summary>
    private void KeepPace()
    {
        if (mFrame == SHORT_FRAME || mRoad != null)
            return;
        List<GameClient> asking = mAll.FindAll(friend =>
            friend is { IsSinglePlayer: false, IsPaused: false, IsReconnecting: false } && friend.TrySendPing());
        long start = Stopwatch.GetTimestamp();
        while (asking.RemoveAll(friend => friend.ReceiveMessages()) >= 0 && asking.Count > 0 &&
            Stopwatch.GetElapsedTime(start) < mLongestPause)
            Thread.Yield();
    }

    public void Until(Func<bool> holds, string what)
    {
        for (long start = Stopwatch.GetTimestamp(); !holds(); Thread.Yield())
        {
            Step();
            if (mAll.Find(friend => friend.Errors != "") is { } unhappy)
                throw new InvalidOperationException($"While {unhappy.Name} waited for {what}: {unhappy.Errors}");
            if (Stopwatch.GetElapsedTime(start) > mPatience)
                throw new TimeoutException($"still waiting for {what}");
        }
    }

    /// <summary>All that anybody has done so far is known to everybody, however long threads take.</summary>
    public void Synchronize()
    {
        Hear();
        mLogic.Step();
        Hear();

        void Hear()
        {
            GameClient[] online = [.. mAll.Where(friend => !friend.IsSinglePlayer)];
            int[] heard = [.. online.Select(friend => friend.AnsweredPings)];
            Array.ForEach(online, friend => friend.SendPing());
            Until(() => online.Zip(heard).All(pair => pair.First.AnsweredPings > pair.Second), "the servers");
        }
    }
}
