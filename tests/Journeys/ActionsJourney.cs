using System.Globalization;
using System.Numerics;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// Tests that an action has the same result wherever it is simulated, and looks the same to everybody. Three heroes do each action at
/// the same time: in single-player, online in the valley, where the server simulates the fight, and online in the hollow, where the
/// client does. Two friends of the hero in the valley watch: one from the beginning, the other comes in the middle.
/// </summary>
[Collection(LongTests.NAME)]
public abstract class ActionsJourney : IDisposable
{
    /// <summary>Frames.</summary>
    private const int SECOND = 30;
    private const int HOLLOW = 5001;
    /// <summary>Rows of the table "monster". The Old Cairn needs two seconds to get up before it can fight.</summary>
    private const int MOSSRAM = 21, OLD_CAIRN = 23;
    protected const int DANCER = 1, ARCHER = 2;
    /// <summary>The dancer's actions take long, so this number of classes share them, which can run in several processes.</summary>
    private const int DANCER_CLASSES = 3;
    private const string EFFECTS_AT_END = "effects at the end";
    /// <summary>Seconds for which a monster is knocked down that isn't to fight.</summary>
    private const float FOREVER = 1e6f;
    /// <summary>Numbers in two recordings may differ by this much (metres, seconds or health), and by this share of the number.</summary>
    private const float NUMBER_TOLERANCE = 0.6f, RELATIVE_TOLERANCE = 0.03f;

    /// <summary>Where the actions begin, in the valley and in the hollow. Both have free ground around this position.</summary>
    private static readonly Vector3 mStart = new(-4, 0, 0);
    /// <summary>The positions of two monsters in front of the hero, which looks south.</summary>
    private static readonly Vector3[] mMonsterOffsets = [new(0, 0, -2), new(0, 0, -6)];

    /// <summary>What a friend must see and hear, too. Steps, hit effects and screen effects are only for those who take part.</summary>
    private static readonly string[] mVisibleToFriends =
    [
        "hero: motions", "hero: health lost", "hero: seconds of motions", "ram: motions", "ram: health lost", "effects", EFFECTS_AT_END,
        "sounds",
    ];

    /// <summary>Intended differences. Each pattern matches the action, who differs from the online hero, and the property.</summary>
    private static readonly Regex[] mAllowedDifferences =
    [
        // Odo lives in the valley.
        new(@"^talks to Odo.* \| in the hollow"),
        // Friends see the hero lie there while it walks as a shade.
        new(@"^is defeated and gets up \| for a friend \| hero: seconds"),
        // Each hero lands at a position of its own.
        new(@"^flies by a kite \| in single-player \| hero: metres"),
        // Where the client simulates the fight, the damage of a buff counts as a hit, and the hero staggers.
        new(@"^has (Falling Stone|Crushed|Rammed|Blown Over) \| (in single-player|in the hollow) \| hero: motions"),
        new(@"^is hit by (Gust|Furrow|Ram's Charge) of .* \| (in single-player|in the hollow) \| hero: motions"),
    ];

    private readonly MultiplayerGame mGame = new(seed: 1);
    private readonly PlayerActions mActions;
    private readonly List<string> mDifferences = [];
    /// <summary>The IDs of the monsters in front of each hero.</summary>
    private readonly Dictionary<GameClient, long[]> mMonsterIds = [];
    /// <summary>The server's monsters in front of the hero in the valley.</summary>
    private readonly List<Monster> mServerMonsters = [];
    private readonly MonsterConfig[] mGrazingMonsters =
        [.. Tables.GetAll<MonsterConfig>(ResourceDefine.MonsterCfg).Where(row => row.grazes)];
    /// <summary>True while the server's monsters lie on the ground, so that they can't fight back.</summary>
    private bool mAreMonstersKnockedDown = true;

    private readonly int mCalling;
    private readonly int mClassIndex;

    /// <param name="classIndex">Which part of the dancer's actions this class tests, from 0.</param>
    private protected ActionsJourney(int calling, int classIndex = 0)
    {
        mCalling = calling;
        mClassIndex = classIndex;
        mActions = new PlayerActions(mGame);
        // Grazing monsters would walk away.
        Array.ForEach(mGrazingMonsters, row => row.grazes = false);
    }

    public void Dispose()
    {
        Array.ForEach(mGrazingMonsters, row => row.grazes = true);
        mGame.Dispose();
    }

    [Fact]
    public void An_action_has_the_same_result_offline_and_online_and_looks_the_same_to_friends()
    {
        GameClient[] actors = mGame.Join(new("Mira", mCalling, IsSinglePlayer: true), new("Wren", mCalling), new("Ivy", mCalling));
        GameClient[] friends = mGame.Join(new MultiplayerGame.Player("Anna"), new("Rose"));
        GameClient singlePlayer = actors[0], playerInHollow = actors[2];
        // Other monsters and random numbers would make the results differ.
        DisableOnlineMonstersAndChance();
        DisableOfflineMonsters(singlePlayer);
        DisableFightInHollow(playerInHollow);
        mActions.Run(mActions.ChangePlace(playerInHollow, HOLLOW));

        foreach (TestCase testCase in GetChosenCases())
            PlayAndCompare(testCase, actors, friends);

        Assert.True(mDifferences.Count == 0,
            $"Action | where | property | value there | value online:\n{string.Join('\n', mDifferences)}");
    }

    /// <summary>Leaves only the test's own monsters in the online valley, and makes the server's random numbers constant.</summary>
    private void DisableOnlineMonstersAndChance()
    {
        mGame.SetMonstersPresent(false);
        mGame.ChangeServerWorld(world => world.Random = new ConstantRandom());
        mGame.OnFrame = () =>
        {
            mGame.ChangeServerWorld(_ =>
                mServerMonsters.ForEach(monster => monster.KnockDownUnlessPlayer(mAreMonstersKnockedDown ? FOREVER : 0)));
            Tests.LoopbackEcho.WaitForRoundTrip();
        };
    }

    /// <summary>In single-player, scripts control the monsters. They must neither add others nor let the test's own fight back.</summary>
    private static void DisableOfflineMonsters(GameClient singlePlayer) => singlePlayer.RunScript("""
        local monsters = require("offline.monsters")
        monsters.add, monsters.onAttacked = function() end, function() end
        """);

    /// <summary>Stops the script of the hollow where it calls the squire. So neither the squire nor the Old Cairn takes part.</summary>
    private static void DisableFightInHollow(GameClient player) =>
        player.RunScript("require('hollow.squire').join = function() require('routines').wait(1e9) end");

    /// <summary>Returns the cases of this class. A developer can choose some of them by name, with a regular expression.</summary>
    private IEnumerable<TestCase> GetChosenCases()
    {
        string chosenNames = Environment.GetEnvironmentVariable("KESTRUN_ACTIONS") ?? "";
        IEnumerable<TestCase> cases = mCalling == DANCER
            ? GetAllCases().Where((_, i) => i % DANCER_CLASSES == mClassIndex)
            : GetAttackCases();
        return cases.Where(testCase => Regex.IsMatch(testCase.Name, chosenNames));
    }

    /// <summary>Contains all skills, gestures, buffs and monsters of the tables, also those that are added later.</summary>
    private IEnumerable<TestCase> GetAllCases() =>
    [
        new("uses the third skill beside the kestrel",
            player => mActions.Attacks["uses the third skill on a ram"](player).Append(2 * SECOND))
        {
            HasKestrel = true,
        },
        .. mActions.Basic.Select(action => new TestCase(action.Key, action.Value)),
        .. GetAttackCases(),
        new("charges as a ram", mActions.ChargeAsRam),
        new("attacks from the horse and rides on", mActions.AttackFromHorse),
        new("picks a flower", player => mActions.GoToNearest(player, "PLANT", 120)) { ValleyStart = new(-2, 0, -5) },
        new("flies by a kite", player => mActions.GoToNearest(player, "DOODAD", 180)) { ValleyStart = new(8, 0, 1), Direction = 90 },
        .. Tables.GetAll<BuffConfig>(ResourceDefine.BuffCfg)
            .Select(buff => new TestCase($"has {buff.name}", player => mActions.AddBuff(player, buff.id, 2 * SECOND))),
        .. from monster in Tables.GetAll<MonsterConfig>(ResourceDefine.MonsterCfg)
           from skill in monster.skillIds ?? []
           select new TestCase(
               $"is hit by {GetSkillName(skill)} of {monster.name}", player => BeAttacked(player, skill), monster.configId),
    ];

    private static string? GetSkillName(int skill) => Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skill)!.skillName;

    private IEnumerable<TestCase> GetAttackCases() => mActions.Attacks.Select(action => new TestCase(action.Key, action.Value));

    /// <summary>Runs one case for all heroes at the same time, and adds what differs to <see cref="mDifferences"/>.</summary>
    /// <param name="actors">The players in single-player, in the valley and in the hollow.</param>
    /// <param name="friends">The player who watches from the beginning, and the one who comes in the middle.</param>
    private void PlayAndCompare(TestCase testCase, GameClient[] actors, GameClient[] friends)
    {
        if (testCase.ValleyStart is not null)
            actors = actors[..2];
        GameClient singlePlayer = actors[0], online = actors[1];
        GameClient friend = friends[0], lateFriend = friends[1];

        Prepare(testCase, actors, friends);
        // The late friend first stands a kilometre away, where it sees nothing.
        Hero lateHero = mGame.GetServerHero(lateFriend);
        Vector3 nearPosition = lateHero.Position;
        MoveLateHero(nearPosition + new Vector3(1000, 0, 0));
        mGame.Synchronize();
        mGame.Step(testCase.Monster == OLD_CAIRN ? 2 * SECOND : SECOND);
        foreach (GameClient client in (GameClient[])[.. actors, .. friends])
        {
            // Actors record their own hero, and friends the one in the valley.
            GameClient actor = actors.Contains(client) ? client : online;
            client.StartRecording([("hero", actor.HeroId), ("ram", mMonsterIds[actor][0]), ("ram behind", mMonsterIds[actor][1])]);
        }

        mActions.RunTogether([.. actors.Select(testCase.Action), ComeInTheMiddle()]);
        // This makes the server send the hero's present health.
        mGame.ChangeServerWorld(_ => mGame.GetServerHero(online).RestoreHealth(0));
        mGame.Synchronize();
        mGame.Step(3 * SECOND / 2);

        Dictionary<string, string> expected = online.GetRecording();
        Compare($"{testCase.Name} | in single-player", singlePlayer.GetRecording(), expected);
        if (actors.Length > 2)
            Compare($"{testCase.Name} | in the hollow", actors[2].GetRecording(), expected);
        Compare($"{testCase.Name} | for a friend", friend.GetRecording(), expected, mVisibleToFriends);
        Compare($"{testCase.Name} | for a late friend", lateFriend.GetRecording(), expected, EFFECTS_AT_END);
        foreach (GameClient client in friends)
        {
            string difference = mGame.DescribeDifference(online, client);
            if (difference != "")
                AddDifference(testCase.Name, difference);
        }

        // An action of the late friend, which waits for half a second and then comes near.
        IEnumerable<int> ComeInTheMiddle()
        {
            yield return SECOND / 2;
            MoveLateHero(nearPosition);
        }

        void MoveLateHero(Vector3 position) => mGame.ChangeServerWorld(_ =>
        {
            lateHero.Position = position;
            lateHero.SendToPlayer(AoiMgr.AOIType.TransmitPosition, record => record.InsertVector("pos", position));
        });
    }

    /// <summary>Moves all heroes to the start of the action, with monsters in front of them, and the friends behind them.</summary>
    private void Prepare(TestCase testCase, GameClient[] actors, GameClient[] friends)
    {
        Vector3 start = testCase.ValleyStart ?? mStart;
        Vector3 ahead = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(new(0, testCase.Direction, 0)));
        Vector3 right = new(ahead.Z, 0, -ahead.X);
        foreach (GameClient actor in actors)
            mGame.MoveHero(actor, start);
        foreach (GameClient actor in actors)
            mMonsterIds[actor] = CreateMonsters(actor, testCase, start);
        for (int i = 0; i < friends.Length; i++)
        {
            Vector3 position = start - 6 * ahead + (3 + i) * right;
            bool isThere = Vector3.Distance(mGame.GetServerHero(friends[i]).Position with { Y = 0 }, position) < 1;
            if (!isThere)
                mGame.MoveHero(friends[i], position);
        }
        mGame.Synchronize();
        foreach (GameClient client in (GameClient[])[.. actors, .. friends])
            client.RunScript($"""
                require("play.hero").turnTo({testCase.Direction})
                local camera = require("play.camera")
                local x, z = camera.getDirection(0, 1)
                camera.turn(4 * ({testCase.Direction} - math.deg(math.atan(x, z))), 0)
                """);
    }

    /// <summary>Replaces the monsters in front of a hero.</summary>
    /// <returns>The IDs of the two new ones, which only stand or lie there.</returns>
    private long[] CreateMonsters(GameClient actor, TestCase testCase, Vector3 start)
    {
        if (!actor.SimulatesHero)
        {
            CreateServerMonsters(testCase, start);
            return [.. mServerMonsters.Select(monster => monster.Id)];
        }

        actor.RunScript($"""
            local entities = require("entities")
            for id, entity in pairs(entities.all) do
                local isOld = entity.kind == entities.MONSTER or
                    entity.kind == entities.PET and not {(testCase.HasKestrel ? "true" : "false")}
                if isOld then Kestrun.KxLuaWrapper.RemoveEntity(id) end
            end
            """);
        long[] monsters = [.. mMonsterOffsets.Select(offset => actor.CreateMonster(testCase.Monster, start + offset))];
        // A monster that isn't in a fight would regain its health.
        foreach (long monster in monsters)
            actor.RunScript($"Kestrun.KxLuaWrapper.RoleFightState({monster}, true)");
        return monsters;
    }

    private void CreateServerMonsters(TestCase testCase, Vector3 start) => mGame.ChangeServerWorld(world =>
    {
        mServerMonsters.ForEach(world.StartPlace.Remove);
        mServerMonsters.Clear();
        WorldEntity[] oldEntities =
        [
            .. world.StartPlace.Entities.Where(entity => entity is DroppedItem || entity is Kestrel && !testCase.HasKestrel),
        ];
        foreach (WorldEntity entity in oldEntities)
            world.StartPlace.Remove(entity);

        foreach (Vector3 offset in mMonsterOffsets)
        {
            Vector3 position = world.StartPlace.Ground.FindNearest(start + offset);
            var monster = new Monster(world, new()
            {
                configId = testCase.Monster,
                spawnPos = [position.X, position.Y, position.Z],
                spawnRot = [0, 0, 0],
            });
            monster.KnockDownUnlessPlayer(FOREVER);
            world.StartPlace.Add(monster);
            mServerMonsters.Add(monster);
        }
    });

    /// <summary>An action in which the monster in front of the hero uses a skill on it.</summary>
    private IEnumerable<int> BeAttacked(GameClient player, int skill)
    {
        if (player.SimulatesHero)
        {
            player.RunScript($$"""
                local entities = require("entities")
                require("ai").attack(entities.all[{{mMonsterIds[player][0]}}], { id = {{skill}}, cooldown = 0 }, entities.getHero())
                """);
        }
        else
        {
            Hero hero = mGame.GetServerHero(player);
            mAreMonstersKnockedDown = false;
            mGame.ChangeServerWorld(_ =>
            {
                Monster monster = mServerMonsters[0];
                monster.KnockDownUnlessPlayer(0);
                Attacks.UseSkill(monster, new Skill(skill, monster.ModelId), hero);
            });
        }
        yield return 4 * SECOND;
        mAreMonstersKnockedDown = true;
    }

    /// <summary>Compares a recording with the one of the online hero.</summary>
    /// <param name="properties">The properties to compare. None for all.</param>
    private void Compare(string where, Dictionary<string, string> actual, Dictionary<string, string> online, params string[] properties)
    {
        foreach ((string property, string value) in actual)
        {
            bool isCompared = properties.Length == 0 || properties.Contains(property);
            if (isCompared && !IsSame(value, online[property]))
                AddDifference($"{where} | {property}", $"{value} | {online[property]}");
        }
    }

    private void AddDifference(string where, string difference)
    {
        if (!mAllowedDifferences.Any(pattern => pattern.IsMatch(where)))
            mDifferences.Add($"{where} | {difference}");
    }

    /// <summary>
    /// Compares two texts word by word. Numbers may differ a little, because server and client round them in different order, and some
    /// reach a client late.
    /// </summary>
    private static bool IsSame(string first, string second)
    {
        string[] firstWords = first.Split(' ', ':'), secondWords = second.Split(' ', ':');
        return firstWords.Length == secondWords.Length && firstWords.Zip(secondWords).All(pair => IsSameWord(pair.First, pair.Second));
    }

    private static bool IsSameWord(string first, string second)
    {
        if (first == second)
            return true;
        return float.TryParse(first, CultureInfo.InvariantCulture, out float firstNumber) &&
            float.TryParse(second, CultureInfo.InvariantCulture, out float secondNumber) &&
            Math.Abs(firstNumber - secondNumber) <= NUMBER_TOLERANCE + RELATIVE_TOLERANCE * secondNumber;
    }

    /// <param name="Monster">The row of the monsters in front of the hero.</param>
    private sealed record TestCase(string Name, Func<GameClient, IEnumerable<int>> Action, int Monster = MOSSRAM)
    {
        /// <summary>Where the action begins, if it isn't possible in the hollow. Null for the usual start.</summary>
        public Vector3? ValleyStart { get; init; }
        /// <summary>True if the heroes' kestrels take part. The kestrels are removed before the first case without them.</summary>
        public bool HasKestrel { get; init; }
        /// <summary>Degrees: 180 for the south.</summary>
        public int Direction { get; init; } = 180;
    }
}

public sealed class DancerActionsFirstJourney() : ActionsJourney(DANCER, classIndex: 0);

public sealed class DancerActionsSecondJourney() : ActionsJourney(DANCER, classIndex: 1);

public sealed class DancerActionsThirdJourney() : ActionsJourney(DANCER, classIndex: 2);

/// <summary>Tests only the archer's attacks. All other actions are the same for both callings.</summary>
public sealed class ArcherActionsJourney() : ActionsJourney(ARCHER);
