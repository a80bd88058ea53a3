using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>
/// A server tells of a small crowd whatever comes to its mind, in batches between which no, some or very long frames pass. In
/// the end everybody is as it was last said.
/// </summary>
public sealed class RandomCrowdEventsTests : FightTest
{
    private const int CROWD = 6, ROUNDS = 60, FIRST = 100, BEAST = 21;
    private const int RAMS_COAT = 103, MIST_CLOAK = 104, STUNNED = 201, FROZEN = 202;

    private static readonly int[] mBuffs = [101, 102, RAMS_COAT, MIST_CLOAK, 105, STUNNED, FROZEN, 301];

    private readonly ServerEvents mServer = new();
    private readonly Dictionary<long, Told> mCrowd = [];
    private Random mChance = null!;

    /// <summary>What the server has said of somebody.</summary>
    private sealed class Told
    {
        public readonly HashSet<int> Buffs = [];
        public Vector3 Place;
        public long Life = 50;
        public bool IsPlayer, IsDead;
    }

    [Theory]
    [InlineData(2)]
    [InlineData(3)]
    [InlineData(57)]
    [InlineData(75)]
    [InlineData(85)]
    [InlineData(139)]
    public void Everybody_is_at_last_as_he_was_last_said_to_be(int seed)
    {
        mChance = new(seed);
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, CROWD);
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
        for (int round = 0; round < ROUNDS; round++)
        {
            for (int events = mChance.Next(1, 2 * CROWD); events > 0; events--)
                Say(FIRST + mChance.Next(CROWD));
            mServer.Send();
            if (mChance.Next(6) == 0)
                Step(1, 2);
            else
                Step(mChance.Next(3) * mChance.Next(15));
        }
        foreach ((long id, Told one) in mCrowd)
            if (!one.IsDead)
                SendTo(id, one);
        mServer.Send();
        Step(600);

        Assert.Equal(0, Scene.GetAOICacheCount());
        for (long id = FIRST; id < FIRST + CROWD; id++)
            Assert.Equal(Describe(mCrowd.GetValueOrDefault(id)), Describe(Scene.GetObjectById<FightEntity>(id)));
    }

    private static string Describe(Told? one) => one is null ? "" : Describe(one.IsDead, one.IsPlayer ? one.Life : 0, one.Buffs,
        !one.Buffs.Contains(MIST_CLOAK) && (one.IsPlayer || !one.IsDead),
        one.Buffs.Contains(RAMS_COAT) || !one.IsPlayer ? BEAST : DANCER, one.Place);

    private string Describe(FightEntity? entity)
    {
        if (entity is null)
            return "";
        FightData data = GetFightData(entity);
        bool isPlayer = data is PlayerData;
        return Describe(data.isDead, isPlayer ? GetHealth(entity) : 0, mBuffs.Where(buff => data.buffData.IsHaveBuff(buff, 0)),
            entity.isActive, data.outlook.curModel, entity.position);
    }

    /// <summary>Beasts get their life back by themselves. Where somebody was held on his way he may still be.</summary>
    private static string Describe(bool isDead, long life, IEnumerable<int> buffs, bool isSeen, int model, Vector3 place)
    {
        int[] all = [.. buffs.Order()];
        string where = isDead || all.Contains(STUNNED) || all.Contains(FROZEN) ? "" : $"{place.X:F0} {place.Z:F0}";
        return $"dead {isDead}, life {life}, buffs {string.Join(' ', all)}, seen {isSeen}, model {model}, at {where}";
    }

    private void Say(long id)
    {
        if (!mCrowd.TryGetValue(id, out Told? one))
        {
            Announce(id);
            return;
        }
        switch (mChance.Next(9))
        {
            case 0:
                mServer.AddEvent(AOIType.EntityDel, id);
                mCrowd.Remove(id);
                break;
            case 1 when !one.IsDead:
                one.Life = mChance.Next(1, 100);
                mServer.AddEvent(AOIType.EntityHp, id, ("hpMax", 100), ("hp", one.Life));
                break;
            case 2 when !one.IsDead:
                (one.IsDead, one.Life) = (true, 0);
                mServer.AddEvent(AOIType.EntityDie, id, ("isSoul", 0));
                break;
            case 2 when one.IsPlayer:
                (one.IsDead, one.Life) = (false, 100);
                mServer.AddEvent(AOIType.EntityRevive, id);
                break;
            case 3 or 4:
                SayBuff(id, one);
                break;
            case 5 when !one.IsDead:
                mServer.AddEvent(AOIType.EntitySkillNew, id,
                    ("exprId", one.IsPlayer ? 101 : 301), ("pos", one.Place), ("forward", Vector3.UnitZ));
                break;
            case 6 when !one.IsDead:
                one.Place = Somewhere();
                mServer.AddEvent(AOIType.TransmitPosition, id, ("pos", one.Place));
                break;
            case > 6 when !one.IsDead:
                SendTo(id, one);
                break;
        }
    }

    private void Announce(long id)
    {
        Told one = mCrowd[id] = new() { IsPlayer = mChance.Next(2) == 0, Place = Somewhere() };
        SpObject figures = ServerEvents.CreateRecord(("hpMax", 100), ("hp", one.Life));
        mServer.AddEntity(id, one.IsPlayer ? EntityType.Player : EntityType.Monster, one.Place, ("extra", one.IsPlayer
            ? mServer.Encode("PlayerExtraInfo", ("extraAttr", figures))
            : mServer.Encode("MonsterExtraInfo", ("isAppearing", false), ("extraAttr", figures))));
    }

    private void SayBuff(long id, Told one)
    {
        int buff = mBuffs[mChance.Next(mBuffs.Length)];
        if (one.Buffs.Remove(buff))
            mServer.AddEvent(AOIType.BuffRemove, id, ("id", buff));
        else if (one.Buffs.Add(buff))
            mServer.AddEvent(AOIType.BuffAdd, id, ("info", ServerEvents.CreateBuff(buff)));
    }

    private void SendTo(long id, Told one)
    {
        Vector3 start = one.Place;
        one.Place = Somewhere();
        mServer.AddEvent(AOIType.EntityMove, id, ServerEvents.CreateMove(start, one.Place, Vector3.UnitZ));
    }

    private Vector3 Somewhere() => new(mChance.Next(-8, 9), 0, mChance.Next(-8, 9));
}
