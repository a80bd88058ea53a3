using System.Globalization;
using System.Numerics;
using System.Text.RegularExpressions;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// The table of deeds: each is done at the same time by somebody alone, online in the valley and online in the hollow, while a friend
/// looks on and another one comes in the middle. The same must come of it on all these ways.
/// </summary>
[Collection(WorldTest.NAME)]
public abstract class ActionsJourney : IDisposable
{
    private const int SECOND = 30;
    private const int HOLLOW = 5001;
    /// <summary>Rows of the table "monster". The second one has to get up first.</summary>
    private const int RAM = 21, CAIRN = 23;
    protected const int DANCER = 1;
    /// <summary>In so many classes a dancer does hers, for they are long, and several processes share the journeys.</summary>
    private const int PARTS = 3;
    private const string END = "effects at the end";
    private const float FOREVER = 1e6f;
    /// <summary>By how much metres, seconds and lives may differ, and which part of them.</summary>
    private const float SLACK = 0.6f, SHARE = 0.03f;

    /// <summary>Where she begins, in the valley and in the hollow: there is room all around.</summary>
    private static readonly Vector3 mHome = new(-4, 0, 0);
    /// <summary>Where two beasts of a kind stand before her, who looks south.</summary>
    private static readonly Vector3[] mBefore = [new(0, 0, -2), new(0, 0, -6)];

    /// <summary>What friends see and hear of her. Steps, sparks and a trembling picture are for those who have a part in it.</summary>
    private static readonly string[] mSeenByAll =
        ["she: motions", "she: life lost", "she: seconds of motions", "ram: motions", "ram: life lost", "effects", END, "sounds"];

    /// <summary>Where the ways differ and may: a deed, a way, and what comes of it there.</summary>
    private static readonly Regex[] mSpecified =
    [
        // He is at home in the valley.
        new("^speaks with Odo.* in the hollow"),
        // Others see her lie there while she walks as a shade.
        new("^falls and gets up . for a friend . she: seconds"),
        // Each hero lands at a place of his own.
        new("^flies by a kite . alone . she: metres"),
        // Where the client simulates, what a buff costs is a blow like any other, and she staggers.
        new("^has (Falling Stone|Crushed|Rammed|Blown Over) . (alone|in the hollow) . she: motions"),
        new("^suffers (Gust|Furrow|Ram's Charge) of .* . (alone|in the hollow) . she: motions"),
    ];

    private readonly MultiplayerGame mFriends = new(seed: 1);
    private readonly PlayerActions mDeeds;
    private readonly List<string> mWrong = [];
    /// <summary>Those before each of the doers, by their numbers.</summary>
    private readonly Dictionary<GameClient, long[]> mBeasts = [];
    private readonly List<Monster> mOnline = [];
    private readonly MonsterConfig[] mGrazing = [.. Tables.GetAll<MonsterConfig>(ResourceDefine.MonsterCfg).Where(row => row.grazes)];
    /// <summary>Beasts don't strike back.</summary>
    private bool mIsStill = true;

    private readonly int mCalling;
    private readonly int mPart;

    /// <param name="part">The number of the part, from 0; each has its share of the rows.</param>
    private protected ActionsJourney(int calling, int part)
    {
        (mCalling, mPart) = (calling, part);
        mDeeds = new PlayerActions(mFriends);
        Array.ForEach(mGrazing, row => row.grazes = false);
    }

    public void Dispose()
    {
        Array.ForEach(mGrazing, row => row.grazes = true);
        mFriends.Dispose();
    }

    /// <param name="Beast">Who stands before her: a row of the table "monster".</param>
    private sealed record Row(string Name, Func<GameClient, IEnumerable<int>> Deed, int Beast = RAM)
    {
        /// <summary>Where she begins, if in the hollow there is nothing to do it with.</summary>
        public Vector3? Outdoors { get; init; }
        /// <summary>In the first rows they are there, and then they have gone.</summary>
        public bool HasKestrel { get; init; }
        /// <summary>In degrees: 180 for the south.</summary>
        public int Look { get; init; } = 180;
    }

    [Fact]
    public void A_deed_is_the_same_whoever_leads_it_and_whoever_sees_it()
    {
        GameClient[] doers = mFriends.Join(new("Mira", mCalling, IsSinglePlayer: true), new("Wren", mCalling), new("Ivy", mCalling));
        GameClient[] witnesses = mFriends.Join(new MultiplayerGame.Player("Anna"), new("Rose"));
        mFriends.SetMonstersPresent(areThere: false);
        mFriends.ChangeServerWorld(world => world.Random = new ConstantRandom());
        mFriends.OnFrame = () =>
        {
            mFriends.ChangeServerWorld(_ => mOnline.ForEach(beast => beast.KnockDown(mIsStill ? FOREVER : 0)));
            Tests.LoopbackEcho.WaitForRoundTrip();
        };
        doers[0].RunScript("""
            local monsters = require("offline.monsters")
            monsters.add, monsters.onAttacked = function() end, function() end
            """);
        // Neither a squire nor the Cairn takes part.
        doers[2].RunScript("require('hollow.squire').join = function() require('routines').wait(1e9) end");
        mDeeds.Run(mDeeds.ChangePlace(doers[2], HOLLOW));
        // For who looks into some of them.
        string only = Environment.GetEnvironmentVariable("KESTRUN_DEEDS") ?? "";
        IEnumerable<Row> rows = mCalling == DANCER ? Rows().Where((_, i) => i % PARTS == mPart) : Fights();
        foreach (Row row in rows.Where(row => Regex.IsMatch(row.Name, only)))
            Play(row, doers, witnesses);
        Assert.True(mWrong.Count == 0, $"What differs, and how it is online:\n{string.Join('\n', mWrong)}");
    }

    /// <summary>Skills, gestures, buffs and beasts that are new to the tables are new rows.</summary>
    private IEnumerable<Row> Rows() =>
    [
        new("strikes beside her kestrel", friend => mDeeds.Attacks["strikes a ram by his third skill"](friend).Append(2 * SECOND))
        {
            HasKestrel = true,
        },
        .. mDeeds.Basic.Select(deed => new Row(deed.Key, deed.Value)),
        .. Fights(),
        new("charges as a ram", mDeeds.ChargeAsRam),
        new("strikes from her horse and rides on", mDeeds.AttackFromHorse),
        new("picks a flower", friend => mDeeds.GoToNearest(friend, "PLANT", 120)) { Outdoors = new(-2, 0, -5) },
        new("flies by a kite", friend => mDeeds.GoToNearest(friend, "DOODAD", 180)) { Outdoors = new(8, 0, 1), Look = 90 },
        .. Tables.GetAll<BuffConfig>(ResourceDefine.BuffCfg)
            .Select(buff => new Row($"has {buff.name}", friend => mDeeds.AddBuff(friend, buff.id, 2 * SECOND))),
        .. from beast in Tables.GetAll<MonsterConfig>(ResourceDefine.MonsterCfg)
           from skill in beast.skillIds ?? []
           select new Row($"suffers {NameOf(skill)} of {beast.name}", friend => Suffer(friend, skill), beast.configId),
    ];

    private static string? NameOf(int skill) => Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skill)!.skillName;

    private IEnumerable<Row> Fights() => mDeeds.Attacks.Select(deed => new Row(deed.Key, deed.Value));

    /// <param name="doers">Alone, online, and in the hollow.</param>
    /// <param name="witnesses">A friend of the one online, and who comes in the middle.</param>
    private void Play(Row row, GameClient[] doers, GameClient[] witnesses)
    {
        if (row.Outdoors is not null)
            doers = doers[..2];
        (GameClient online, GameClient late) = (doers[1], witnesses[1]);
        Prepare(row, doers, witnesses);
        // He is too far away to see anything.
        Hero hero = mFriends.GetServerHero(late);
        Vector3 place = hero.Position;
        Send(place + new Vector3(1000, 0, 0));
        mFriends.Synchronize();
        // What was before has ended, and the Cairn has got up.
        mFriends.Step(row.Beast == CAIRN ? 2 * SECOND : SECOND);
        foreach (GameClient witness in (GameClient[])[.. doers, .. witnesses])
        {
            GameClient doer = doers.Contains(witness) ? witness : online;
            witness.StartRecording([("she", doer.HeroId), ("ram", mBeasts[doer][0]), ("ram behind", mBeasts[doer][1])]);
        }
        mDeeds.RunTogether([.. doers.Select(row.Deed), Come()]);
        // It tells how she is.
        mFriends.ChangeServerWorld(_ => mFriends.GetServerHero(online).RestoreLife(0));
        mFriends.Synchronize();
        mFriends.Step(3 * SECOND / 2);

        Dictionary<string, string> known = online.GetRecording();
        Compare($"{row.Name} | alone", doers[0].GetRecording(), known);
        if (doers.Length > 2)
            Compare($"{row.Name} | in the hollow", doers[2].GetRecording(), known);
        Compare($"{row.Name} | for a friend", witnesses[0].GetRecording(), known, mSeenByAll);
        Compare($"{row.Name} | for who came", late.GetRecording(), known, END);
        foreach (GameClient witness in witnesses)
            if (mFriends.DescribeDifference(online, witness) is { Length: > 0 } difference)
                Note(row.Name, difference);

        IEnumerable<int> Come()
        {
            yield return SECOND / 2;
            Send(place);
        }

        void Send(Vector3 there) => mFriends.ChangeServerWorld(_ =>
        {
            hero.Position = there;
            hero.SendToPlayer(AoiMgr.AOIType.TransmitPosition, record => record.InsertVector("pos", there));
        });
    }

    /// <summary>All stand where the deed begins, and the witnesses behind.</summary>
    private void Prepare(Row row, GameClient[] doers, GameClient[] witnesses)
    {
        Vector3 home = row.Outdoors ?? mHome, ahead = Vector3.Transform(Vector3.UnitZ, Angles.ToRotation(new(0, row.Look, 0)));
        foreach (GameClient doer in doers)
            mFriends.MoveHero(doer, home);
        foreach (GameClient doer in doers)
            mBeasts[doer] = Bring(doer, row, home);
        foreach (GameClient witness in witnesses)
        {
            Vector3 place = home - 6 * ahead + (witness == witnesses[0] ? 3 : 4) * new Vector3(ahead.Z, 0, -ahead.X);
            if (Vector3.Distance(mFriends.GetServerHero(witness).Position with { Y = 0 }, place) < 1)
                continue;
            mFriends.MoveHero(witness, place);
        }
        mFriends.Synchronize();
        foreach (GameClient friend in (GameClient[])[.. doers, .. witnesses])
            friend.RunScript($"""
                require("play.hero").turnTo({row.Look})
                local camera = require("play.camera")
                local x, z = camera.getDirection(0, 1)
                camera.turn(4 * ({row.Look} - math.deg(math.atan(x, z))), 0)
                """);
    }

    /// <summary>Two of a kind, who only stand there.</summary>
    private long[] Bring(GameClient doer, Row row, Vector3 home)
    {
        if (doer.SimulatesHero)
        {
            doer.RunScript($"""
                local entities = require("entities")
                for id, entity in pairs(entities.all) do
                    local isOld = entity.kind == entities.MONSTER or
                        entity.kind == entities.PET and not {(row.HasKestrel ? "true" : "false")}
                    if isOld then Kestrun.KxLuaWrapper.RemoveEntity(id) end
                end
                """);
            long[] beasts = [.. mBefore.Select(place => doer.CreateMonster(row.Beast, home + place))];
            // In peace they would recover.
            foreach (long beast in beasts)
                doer.RunScript($"Kestrun.KxLuaWrapper.RoleFightState({beast}, true)");
            return beasts;
        }
        mFriends.ChangeServerWorld(world =>
        {
            mOnline.ForEach(world.StartPlace.Remove);
            mOnline.Clear();
            foreach (WorldEntity old in world.StartPlace.Entities
                .Where(being => being is DroppedItem || being is Kestrel && !row.HasKestrel).ToArray())
                world.StartPlace.Remove(old);
            foreach (Vector3 place in mBefore)
            {
                Vector3 there = world.StartPlace.Ground.FindNearest(home + place);
                var beast = new Monster(
                    world, new() { configId = row.Beast, spawnPos = [there.X, there.Y, there.Z], spawnRot = [0, 0, 0] });
                beast.KnockDown(FOREVER);
                world.StartPlace.Add(beast);
                mOnline.Add(beast);
            }
        });
        return [.. mOnline.Select(beast => beast.Id)];
    }

    /// <summary>The beast before her strikes her.</summary>
    private IEnumerable<int> Suffer(GameClient friend, int skill)
    {
        if (friend.SimulatesHero)
            friend.RunScript($$"""
                local entities = require("entities")
                require("ai").attack(entities.all[{{mBeasts[friend][0]}}], { id = {{skill}}, cooldown = 0 }, entities.getHero())
                """);
        else
        {
            Hero hero = mFriends.GetServerHero(friend);
            mIsStill = false;
            mFriends.ChangeServerWorld(_ =>
            {
                mOnline[0].KnockDown(0);
                Attacks.UseSkill(mOnline[0], new Skill(skill, mOnline[0].ModelId), hero);
            });
        }
        yield return 4 * SECOND;
        mIsStill = true;
    }

    /// <param name="traits">Those that count; none for all.</param>
    private void Compare(string what, Dictionary<string, string> there, Dictionary<string, string> online, params string[] traits)
    {
        foreach ((string trait, string value) in there)
            if ((traits.Length == 0 || traits.Contains(trait)) && !IsSame(value, online[trait]))
                Note($"{what} | {trait}", $"{value} | {online[trait]}");
    }

    private void Note(string where, string difference)
    {
        if (!mSpecified.Any(may => may.IsMatch(where)))
            mWrong.Add($"{where} | {difference}");
    }

    /// <summary>Numbers may differ a little: each way rounds them in its own order, and some of them take their time to be heard.</summary>
    private static bool IsSame(string one, string other)
    {
        string[] words = one.Split(' ', ':'), others = other.Split(' ', ':');
        return words.Length == others.Length && words.Zip(others).All(pair => pair.First == pair.Second ||
            float.TryParse(pair.First, CultureInfo.InvariantCulture, out float number) &&
            float.TryParse(pair.Second, CultureInfo.InvariantCulture, out float known) &&
            Math.Abs(number - known) <= SLACK + SHARE * known);
    }
}

public sealed class DancerActionsFirstJourney() : ActionsJourney(DANCER, 0);

public sealed class DancerActionsSecondJourney() : ActionsJourney(DANCER, 1);

public sealed class DancerActionsThirdJourney() : ActionsJourney(DANCER, 2);

/// <summary>Her fights alone: all else is as a dancer's.</summary>
public sealed class ArcherActionsJourney() : ActionsJourney(2, 0);
