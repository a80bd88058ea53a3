using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>The base of tests of the server's world: without connections and clocks, and with the same luck each time.</summary>
[Collection(NAME)]
public abstract class ValleyTest
{
    /// <summary>Codecs serve one thread at a time, so these run one after another.</summary>
    public const string NAME = "The server's valley";

    protected const int VALLEY = 1001;
    protected const int HOLLOW = 5001;
    protected const int DANCER = 1;
    protected const int ARCHER = 2;

    private readonly RequestTable mRequests;

    /// <param name="complain">Hears what goes wrong with one being; without it the test fails.</param>
    protected ValleyTest(Action<string>? complain = null)
    {
        World = new World(new LogicSchema(), new Roles(null), seed: 1) { ReportError = complain };
        mRequests = new RequestTable(World);
    }

    private protected World World { get; }

    /// <summary>A new hero in the valley.</summary>
    private protected Listener Enter(string name, int calling = DANCER, Vector3? place = null)
    {
        var player = new Listener(name);
        long role = Ask(player, "createPlayer", ("name", name), ("prof", calling), ("serverId", 1))["player"]!["id"]!.AsLong();
        Ask(player, "loginPlayer", ("playerId", role));
        SetOut(player, VALLEY);
        if (place is { } wanted)
            player.Hero!.Position = World.StartPlace.Ground.FindNearest(wanted);
        Ask(player, "enterComplete");
        return player;
    }

    /// <summary>The hero leaves for a place, where he isn't yet.</summary>
    private protected SpObject SetOut(Listener player, int place) => Ask(player, "tryScene",
        ("sceneId", place), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("dungeonId", 0L));

    /// <summary>The reply to a request, which must succeed.</summary>
    private protected SpObject Ask(Listener player, string request, params (string Name, object Value)[] members)
    {
        SpObject reply = Try(player, request, members);
        Assert.Equal(0, reply["retcode"]!.AsInt());
        return reply;
    }

    private protected SpObject Try(Listener player, string request, params (string Name, object Value)[] members)
    {
        SpObject args = ProtoHelper.GetObj();
        foreach (var (name, value) in members)
            args.Insert(name, value);
        return Answer(player, request, args);
    }

    private protected SpObject Answer(Listener player, string request, SpObject args) => mRequests.Handle(request, player, args);

    /// <summary>A step of a skill, as the client tells of it: first that it begins, then whom it met.</summary>
    /// <returns>The reply's code.</returns>
    private protected int Use(Listener player, int skill, int step, params long[] targets) => Shoot(player, skill, 0, step, targets);

    /// <summary>The same for one of its bullets.</summary>
    private protected int Shoot(Listener player, int skill, int bullet, int step, params long[] targets) => Try(player, "skill",
        ("skill", skill), ("pos", ProtoHelper.Vector3ToSpObj(player.Hero!.Position)),
        ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)), ("time", 7), ("tars", ServerEvents.CreateList(targets)),
        ("step", step), ("bullet", bullet), ("eids", ProtoHelper.GetObj()))["retcode"]!.AsInt();

    protected void Pass(double seconds)
    {
        for (double passed = 0; passed < seconds - 1e-3; passed += World.STEP_TIME)
            World.Step();
    }

    /// <summary>Lets time pass until something holds.</summary>
    protected void Until(Func<bool> holds, double longest = 60)
    {
        for (double passed = 0; !holds(); passed += World.STEP_TIME)
        {
            Assert.True(passed < longest, "it never came about");
            World.Step();
        }
    }

    private protected T Find<T>(Func<T, bool>? isMeant = null) where T : WorldEntity =>
        World.StartPlace.Entities.OfType<T>().First(being => isMeant?.Invoke(being) ?? true);
}
