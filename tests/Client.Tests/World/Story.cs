/*
 * Rolls a random action for each being on every tick, applies it to its own record of that being
 * at once, and queues the matching server message with ServerEvents. Tell repeats this: Tick
 * changes the record and queues, Send passes the messages on, and the step callback lets frames
 * pass for the client to handle them. GetTruth prints the record and GetNews prints the client's
 * data in the same format, so the two texts can be compared. They can agree only after the queued
 * messages were sent and handled, so whoever calls Tick directly has to do both first.
 */
using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>
/// Makes up what happens around the hero: players and beasts come, walk, fight, die, rise and go. The same seed makes
/// the same story, and in the end the client must know of everybody what the story does.
/// </summary>
internal sealed class Story
{
    /// <summary>A tick of the story is a tenth of a second.</summary>
    private const int TICKS = 10;
    private const int FRAMES = 3;

    /// <summary>
    /// Ids count up from here, players before beasts: 3 players and 2 beasts get 100 to 102 and 103
    /// to 104.
    /// </summary>
    private const long FIRST_ID = 100;
    private const long LIFE = 1000;
    private const float AREA = 30;
    private const float SPEED = 5;

    /// <summary>Longer than any story.</summary>
    private const int BUFF_DURATION = 2_000_000_000;

    /// <summary>
    /// Keep these ascending: GetTruth sorts a being's buffs, while GetNews lists them in the order
    /// of this array, and the texts must match.
    /// </summary>
    private static readonly int[] mBuffs = [101, 102, 103, 105, 301];

    /// <summary>
    /// All choices draw from this one sequence, so an added, removed or moved draw changes
    /// everything that follows for a given seed.
    /// </summary>
    private readonly Random mRandom;
    private readonly Being[] mBeings;
    private readonly ServerEvents mServer;

    public Story(int seed, int players, int beasts, ServerEvents server)
    {
        mRandom = new Random(seed);
        mServer = server;
        mBeings = [.. Enumerable.Range(0, players + beasts).Select(i => new Being(FIRST_ID + i, i >= players))];
    }

    /// <summary>Tells so many seconds of it.</summary>
    /// <param name="step">Lets a frame pass.</param>
    public void Tell(int seconds, Action step)
    {
        // For 2 seconds this makes 20 ticks, 20 sends and 60 frames.
        for (int tick = 0; tick < seconds * TICKS; tick++)
        {
            Tick();
            mServer.Send();
            for (int i = 0; i < FRAMES; i++)
                step();
        }
    }

    /// <summary>Everybody may do one thing. It is said, but not yet sent.</summary>
    public void Tick()
    {
        // The order counts: whoever is struck dead by an earlier being is already dead at its own
        // turn, and may rise in the same tick.
        foreach (Being being in mBeings)
        {
            // One number decides the whole turn. Live gets the same number, already known to be at
            // least 0.003.
            double chance = mRandom.NextDouble();
            if (!being.IsHere)
            {
                if (chance < 0.05)
                    Come(being);
            }
            else if (chance < 0.003)
                Go(being);
            else if (being.Life > 0)
                Live(being, chance);
            else if (chance < 0.05)
                Rise(being);
        }
        // Only 0 to 5 cause a message, so about 3 ticks in 100 have one.
        PushToHero(mRandom.Next(200));
    }

    /// <summary>What the story knows of everybody who is there, one to a line.</summary>
    public string GetTruth() => Join(mBeings.Where(being => being.IsHere).Select(being =>
        Describe(being.Id, being.IsBeast, being.Life, being.Life == 0, being.Gang, being.Buffs.Order())));

    /// <summary>What the client knows of them.</summary>
    public string GetNews(SceneManager scene) => Join(
        mBeings.Where(being => scene.IsEntityExist(being.Id)).Select(being =>
        {
            // Life and death are read separately, because they reach the client in separate
            // messages, and a being with no life that isn't dead must show up as a difference.
            var data = (FightData)scene.GetEntityData(being.Id)!;
            return Describe(data.id, data is MonsterData, data.coreProp.GetLongProp(PropDefine.hp), data.isDead,
                data.coreProp.GetLongProp(PropDefine.gangId), mBuffs.Where(buff => data.buffData.IsHaveBuff(buff, 0)));
        }));

    private void Come(Being being)
    {
        being.IsHere = true;
        being.Life = LIFE;
        // The message below names no buffs, so those from an earlier stay must go.
        being.Buffs.Clear();
        being.Place = Somewhere();
        being.Gang = mRandom.Next(1, 1000);
        // In peace a beast would get its life back without being told.
        SpObject attributes = ServerEvents.Record(
            ("gangId", being.Gang), ("hpMax", LIFE), ("hp", LIFE), ("speed", 5), ("fightState", 1));
        mServer.Add(being.Id, being.IsBeast ? EntityType.Monster : EntityType.Player, being.Place, ("extra",
            mServer.Text(being.IsBeast ? "MonsterExtraInfo" : "PlayerExtraInfo", ("extraAttr", attributes))));
    }

    private void Go(Being being)
    {
        being.IsHere = false;
        mServer.Around(AOIType.EntityDel, being.Id);
    }

    /// <summary>
    /// No life is sent, so the texts agree only if the client restores full life on the revival
    /// itself. Buffs outlast death here.
    /// </summary>
    private void Rise(Being being)
    {
        being.Life = LIFE;
        mServer.Around(AOIType.EntityRevive, being.Id);
        mServer.Around(AOIType.EntityInfoChanged, being.Id, ("extraAttr", ServerEvents.Record(("fightState", 1))));
    }

    private void Live(Being being, double chance)
    {
        // Each case starts where the one before ends: a strike, for example, takes 0.365 to 0.40,
        // or 3.5% of turns. From 0.429 on, the being does nothing.
        switch (chance)
        {
            case < 0.35:
                Walk(being);
                break;
            case < 0.36:
                mServer.Around(AOIType.EntityRoll, being.Id, ("pos", being.Place));
                break;
            case < 0.365:
                mServer.Around(AOIType.EntityFly, being.Id, ("pos", being.Place), ("duration", 50));
                break;
            case < 0.40:
                Strike(being);
                break;
            case < 0.42:
                ChangeBuff(being, mBuffs[mRandom.Next(mBuffs.Length)]);
                break;
            case < 0.425:
                being.Gang = mRandom.Next(1, 1000);
                mServer.Around(AOIType.EntityInfoChanged, being.Id,
                    ("extraAttr", ServerEvents.Record(("gangId", being.Gang))));
                break;
            case < 0.427:
                being.Place = Somewhere();
                mServer.Around(AOIType.TransmitPosition, being.Id, ("pos", being.Place));
                break;
            // This repeats the life that the story already holds, so it must change nothing.
            case < 0.429:
                mServer.Around(AOIType.EntityInterest, being.Id, ("hpMax", LIFE), ("hp", being.Life));
                break;
        }
    }

    private void Walk(Being being)
    {
        Vector3 way = Somewhere() - being.Place;
        // The random place gives only the direction; each step is 5 * 0.3 = 1.5 long and may
        // overshoot it. The tiny shift along x keeps Normalize from dividing by zero when the
        // place drawn is where the being stands.
        Vector3 next = being.Place + Vector3.Normalize(way + Vector3.UnitX * 0.001f) * SPEED * 0.3f;
        mServer.Around(AOIType.EntityMove, being.Id, ("cur", being.Place), ("tar", next),
            ("speed", ProtoHelper.ToSpObjFloat(SPEED)), ("isSkilling", 0));
        being.Place = next;
    }

    /// <summary>A skill, the damage that it does, and what that leaves of whom it hits.</summary>
    private void Strike(Being being)
    {
        Being target = mBeings[mRandom.Next(mBeings.Length)];
        // The target may be the striker itself. If it is away or dead, the turn passes without any
        // message.
        if (!target.IsHere || target.Life == 0)
            return;
        mServer.Around(AOIType.EntitySkillNew, being.Id, ("exprId", 102), ("pos", being.Place),
            ("forward", Vector3.UnitX), ("tars", ServerEvents.List((int)target.Id)));
        // Capped at the life that is left, so life ends at exactly 0, which is what marks death:
        // with 120 left, a roll of 250 does 120.
        long damage = Math.Min(target.Life, mRandom.Next(1, 300));
        mServer.Push(PushType.EntityDamage, ("eid", being.Id), ("exprId", 102), ("step", 1), ("modelId", 1),
            ("list", ServerEvents.List(ServerEvents.Record(
                ("eid", target.Id), ("damage", damage), ("isCrit", mRandom.Next(4) == 0)))));
        target.Life -= damage;
        mServer.Around(AOIType.EntityHp, target.Id, ("hpMax", LIFE), ("hp", target.Life));
        if (target.Life == 0)
            mServer.Around(AOIType.EntityDie, target.Id, ("isSoul", 0));
    }

    private void ChangeBuff(Being being, int buff)
    {
        // Remove tells whether the being had the buff, so the same buff is taken away if present
        // and added otherwise.
        if (being.Buffs.Remove(buff))
        {
            mServer.Around(AOIType.BuffRemove, being.Id, ("id", buff));
            return;
        }
        being.Buffs.Add(buff);
        mServer.Around(AOIType.BuffAdd, being.Id, ("info", ServerEvents.Buff(buff, BUFF_DURATION, being.Id)));
    }

    /// <summary>
    /// Nothing here touches the story's record, so these messages must leave the compared values of
    /// all beings as they are. The id may belong to somebody who isn't there.
    /// </summary>
    private void PushToHero(int what)
    {
        long id = mBeings[mRandom.Next(mBeings.Length)].Id;
        if (what == 0)
            mServer.Push(PushType.PropsSync, ("extraAttr", ServerEvents.Record(("hp", mRandom.Next(1, 100)))));
        else if (what == 1)
            mServer.Push(PushType.EntityAttr, ("eid", id), ("attr", ServerEvents.Record(("atk", mRandom.Next(100)))));
        else if (what == 2)
            mServer.Push(PushType.PositionRevise, ("pos", ProtoHelper.Vector3ToSpObj(Somewhere())));
        else if (what is 3 or 4)
            mServer.Push(what == 3 ? PushType.AddFightBack : PushType.DecFightBack, ("eid", id));
        else if (what == 5)
            mServer.Push(PushType.FeatureUpdate,
                ("adds", ServerEvents.List(101)), ("dels", ServerEvents.List(101, 102)));
    }

    /// <summary>
    /// Whole numbers from 0 to 30 on the ground, both ends included.
    /// </summary>
    private Vector3 Somewhere() =>
        new(MathF.Round((float)mRandom.NextDouble() * AREA), 0, MathF.Round((float)mRandom.NextDouble() * AREA));

    private static string Describe(long id, bool isBeast, long life, bool isDead, long gang, IEnumerable<int> buffs) =>
        $"{id} {(isBeast ? "beast" : "player")} life {life}{(isDead ? " dead" : "")} gang {gang} " +
        $"buffs {string.Join(' ', buffs)}";

    private static string Join(IEnumerable<string> lines) => string.Join('\n', lines);

    /// <summary>
    /// While IsHere is false, the other values are left over from the last stay; Come sets them
    /// anew.
    /// </summary>
    private sealed class Being(long id, bool isBeast)
    {
        public readonly long Id = id;
        public readonly bool IsBeast = isBeast;
        public readonly HashSet<int> Buffs = [];
        public bool IsHere;
        public Vector3 Place;
        public long Life;
        public long Gang;
    }
}
