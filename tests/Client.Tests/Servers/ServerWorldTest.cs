using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>
/// The base of tests of the server's world. The world has no connections. Time passes only when a test lets it pass, and
/// the random numbers are the same in each run.
/// </summary>
[Collection(NAME)]
public abstract class ServerWorldTest
{
    /// <summary>These tests don't run at the same time, because codecs can only be used by one thread.</summary>
    public const string NAME = "The server's world";

    /// <summary>The valley is a place that all players share. New heroes begin there.</summary>
    protected const int VALLEY = 1001;
    /// <summary>The hollow is a place where each hero is alone. Its client controls the fight with the guardian.</summary>
    protected const int HOLLOW = 5001;
    protected const int DANCER = 1;
    protected const int ARCHER = 2;
    /// <summary>The first attack of dancers.</summary>
    protected const int LUNGE = 101;
    /// <summary>The lunge finds its targets with the second check box of its motion.</summary>
    protected const int LUNGE_HIT_STEP = 2;
    protected const int MOSSRAM = 21;
    protected const int WINDLING = 22;
    /// <summary>A horse, as a row of "magical_list".</summary>
    protected const int PONY = 4;

    /// <summary>The code in the reply to a request that the server has carried out.</summary>
    protected const int SUCCESS = 0;

    private readonly RequestTable mRequests;

    /// <param name="reportError">Receives errors that concern a single entity. If it is null, such an error ends the test.</param>
    protected ServerWorldTest(Action<string>? reportError = null)
    {
        World = new World(new LogicSchema(), new Roles(null), seed: 1) { ReportError = reportError };
        mRequests = new RequestTable(World);
    }

    private protected World World { get; }

    /// <summary>The place with the ID <see cref="VALLEY"/>.</summary>
    private protected Place Valley => World.StartPlace;

    /// <summary>An offset that is so long that monsters stop following a hero.</summary>
    private protected static Vector3 FarAway => new(0, 0, 60);

    /// <summary>Adds a player with a new hero to the valley.</summary>
    /// <param name="position">Null for the place's entrance.</param>
    private protected FakePlayer AddPlayer(string name, int calling = DANCER, Vector3? position = null)
    {
        var player = new FakePlayer(name);
        LogIn(player, CreateRole(player, calling));
        LeaveForPlace(player, VALLEY);
        if (position is not null)
            player.Hero!.Position = Valley.Ground.FindNearest(position.Value);
        Request(player, "enterComplete");
        return player;
    }

    /// <summary>Adds a player whose hero stands so near to an entity that both can hit each other.</summary>
    private protected FakePlayer AddPlayerBeside(WorldEntity entity, string name = "Wren") =>
        AddPlayer(name, position: entity.Position + new Vector3(0, 0, 1.5f));

    /// <summary>Creates a role with the player's name.</summary>
    /// <returns>The role's ID.</returns>
    private protected long CreateRole(FakePlayer player, int calling = DANCER)
    {
        SpObject reply = Request(player, "createPlayer", ("name", player.User), ("prof", calling), ("serverId", 1));
        return reply["player"]!["id"]!.AsLong();
    }

    private protected void LogIn(FakePlayer player, long role) => Request(player, "loginPlayer", ("playerId", role));

    /// <summary>Moves a player's hero to a place, or back to the same one.</summary>
    private protected void GoTo(FakePlayer player, int place)
    {
        LeaveForPlace(player, place);
        Request(player, "enterComplete");
    }

    /// <summary>Lets a player's hero leave for a place. Its client then loads the place, so the hero isn't there yet.</summary>
    /// <returns>The server's reply.</returns>
    private protected SpObject LeaveForPlace(FakePlayer player, int place) => Request(player, "tryScene",
        ("sceneId", place), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("dungeonId", 0L));

    /// <summary>Sends a request that must succeed, and returns the reply.</summary>
    private protected SpObject Request(FakePlayer player, string request, params (string Name, object Value)[] fields)
    {
        SpObject reply = HandleRequest(player, request, CreateArguments(fields));
        Assert.Equal(SUCCESS, reply["retcode"]!.AsInt());
        return reply;
    }

    /// <summary>
    /// Sends a request, and returns the reply's code: <see cref="SUCCESS"/>, or one of <see cref="Refusal"/>.
    /// </summary>
    private protected int GetReplyCode(FakePlayer player, string request, params (string Name, object Value)[] fields) =>
        HandleRequest(player, request, CreateArguments(fields))["retcode"]!.AsInt();

    private protected SpObject HandleRequest(FakePlayer player, string request, SpObject args) =>
        mRequests.Handle(request, player, args);

    /// <summary>Reports that the player's hero is at a position, and is walking to another one.</summary>
    /// <param name="isSkilling">True if a skill moves the hero.</param>
    private protected void RequestMove(FakePlayer player, Vector3 position, Vector3 target, bool isSkilling = false)
    {
        // The server must not rely on the speed that a client reports, so this one is far too high.
        const long SPEED = 99_999;
        Request(player, "move", ("curpos", ProtoHelper.Vector3ToSpObj(position)), ("tarpos", ProtoHelper.Vector3ToSpObj(target)),
            ("speed", SPEED), ("skilling", isSkilling ? 1 : 0));
    }

    /// <summary>Reports a step of a skill, as clients do. Step 1 also starts the skill.</summary>
    /// <param name="targets">The IDs of the entities that the skill has found in this step.</param>
    /// <returns>The reply's code.</returns>
    private protected int UseSkill(FakePlayer player, int skill, int step, params long[] targets) =>
        ReportBulletHits(player, skill, bullet: 0, step, targets);

    /// <summary>Reports the entities that a bullet of a skill has found.</summary>
    private protected int ReportBulletHits(FakePlayer player, int skill, int bullet, int step, params long[] targets) =>
        GetReplyCode(player, "skill", ("skill", skill), ("pos", ProtoHelper.Vector3ToSpObj(player.Hero!.Position)),
            ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)), ("time", 7), ("tars", ServerEvents.CreateList(targets)),
            ("step", step), ("bullet", bullet), ("eids", ProtoHelper.GetObj()));

    /// <summary>Attacks an entity with a lunge. The hit lands after some tenths of a second.</summary>
    private protected void Attack(FakePlayer player, Fighter target)
    {
        UseSkill(player, LUNGE, step: 1);
        UseSkill(player, LUNGE, LUNGE_HIT_STEP, target.Id);
    }

    /// <summary>Lets time pass in the world.</summary>
    protected void Wait(double seconds)
    {
        for (double passed = 0; passed < seconds - 1e-3; passed += World.STEP_TIME)
            World.Step();
    }

    /// <summary>Lets time pass in the world until a condition is true.</summary>
    protected void WaitUntil(Func<bool> condition, double maxSeconds = 60)
    {
        for (double passed = 0; !condition(); passed += World.STEP_TIME)
        {
            Assert.True(passed < maxSeconds, $"the condition isn't true after {maxSeconds} seconds");
            World.Step();
        }
    }

    /// <summary>Returns the first monster of a kind in the valley.</summary>
    /// <param name="kind">The monster's row in the table "monster".</param>
    private protected Monster FindMonster(int kind) => FindEntity<Monster>(monster => monster.MonsterId == kind);

    private protected T FindEntity<T>() where T : WorldEntity => FindEntity<T>(_ => true);

    private protected T FindEntity<T>(Func<T, bool> condition) where T : WorldEntity =>
        Valley.Entities.OfType<T>().First(condition);

    private static SpObject CreateArguments((string Name, object Value)[] fields)
    {
        SpObject args = ProtoHelper.GetObj();
        foreach (var (name, value) in fields)
            args.Insert(name, value);
        return args;
    }
}
