using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>
/// A server sends random events about a few players and monsters. Between two messages, there are no frames, some frames, or a
/// very long one. At the end, each entity must be in the last state that the server has sent.
/// </summary>
public sealed class RandomCrowdEventsTests : FightTest
{
    private const int FIRST_ID = 100;
    private const int ENTITIES = 6;
    private const int MESSAGES = 60;
    private const int MAX_HEALTH = 100;
    /// <summary>In this number of frames (20 seconds), all entities reach their last positions.</summary>
    private const int FRAMES_TO_ARRIVE = 600;

    private static readonly int[] mBuffs =
        [TAILWIND, STONES_WEIGHT, RAMS_COAT, MIST_CLOAK, QUICK_HANDS, STUNNED, FROZEN, ANGRY];

    private readonly ServerEvents mServer = new();
    /// <summary>The entities that exist on the server, by their IDs.</summary>
    private readonly Dictionary<long, ServerEntity> mEntities = [];
    private Random mRandom = null!;

    /// <summary>The last state of an entity that the server has sent.</summary>
    private sealed class ServerEntity
    {
        public readonly HashSet<int> Buffs = [];
        public Vector3 Position;
        public long Health = 50;
        public bool IsPlayer;
        public bool IsDead;
    }

    [Theory]
    [InlineData(2)]
    [InlineData(3)]
    [InlineData(57)]
    [InlineData(75)]
    [InlineData(85)]
    [InlineData(139)]
    public void Entities_end_in_the_last_state_that_the_server_has_sent(int seed)
    {
        mRandom = new(seed);
        // The client may show all of the players.
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, ENTITIES);
        WaitForHero();
        for (int message = 0; message < MESSAGES; message++)
        {
            int events = mRandom.Next(1, 2 * ENTITIES);
            for (int i = 0; i < events; i++)
                AddRandomEvent(FIRST_ID + mRandom.Next(ENTITIES));
            mServer.Send();

            bool isSlowFrame = mRandom.Next(6) == 0;
            if (isSlowFrame)
                Step(frames: 1, seconds: 2);
            else
                Step(frames: mRandom.Next(3) * mRandom.Next(15));
        }

        // All living entities walk once more, so that they are where the server has them.
        foreach ((long id, ServerEntity entity) in mEntities)
            if (!entity.IsDead)
                AddWalk(id, entity);
        mServer.Send();
        Step(FRAMES_TO_ARRIVE);

        Assert.Equal(0, Scene.GetAOICacheCount());
        for (long id = FIRST_ID; id < FIRST_ID + ENTITIES; id++)
            Assert.Equal(DescribeExpected(id), DescribeActual(id));
    }

    private string DescribeExpected(long id)
    {
        if (!mEntities.TryGetValue(id, out ServerEntity? entity))
            return "none";
        // Dead monsters fade out. Nobody is in the hero's team, so invisible entities are hidden.
        bool isVisible = !entity.Buffs.Contains(MIST_CLOAK) && (entity.IsPlayer || !entity.IsDead);
        bool looksLikeRam = entity.Buffs.Contains(RAMS_COAT) || !entity.IsPlayer;
        return Describe(entity.IsDead, entity.IsPlayer ? entity.Health : 0, entity.Buffs, isVisible,
            looksLikeRam ? MOSSRAM : DANCER, entity.Position);
    }

    private string DescribeActual(long id)
    {
        var entity = Scene.GetObjectById<FightEntity>(id);
        if (entity is null)
            return "none";
        FightData data = GetFightData(entity);
        // Monsters recover by themselves, so their health doesn't count.
        long health = data is PlayerData ? GetHealth(entity) : 0;
        IEnumerable<int> buffs = mBuffs.Where(buff => data.buffData.IsHaveBuff(buff, 0));
        return Describe(data.isDead, health, buffs, entity.isActive, data.outlook.curModel, entity.position);
    }

    private static string Describe(
        bool isDead, long health, IEnumerable<int> buffs, bool isVisible, int model, Vector3 position)
    {
        int[] sortedBuffs = [.. buffs.Order()];
        // An entity that is held can still be on its way.
        bool isHeld = sortedBuffs.Contains(STUNNED) || sortedBuffs.Contains(FROZEN);
        string place = isDead || isHeld ? "any position" : $"{position.X:F0} {position.Z:F0}";
        return $"dead {isDead}, health {health}, buffs {string.Join(' ', sortedBuffs)}, visible {isVisible}, model {model}, at {place}";
    }

    /// <summary>Adds a random event about an entity. If the entity doesn't exist, it is created.</summary>
    private void AddRandomEvent(long id)
    {
        if (!mEntities.TryGetValue(id, out ServerEntity? entity))
        {
            CreateEntity(id);
            return;
        }
        switch (mRandom.Next(9))
        {
            case 0:
                mServer.AddEvent(AOIType.EntityDel, id);
                mEntities.Remove(id);
                break;
            case 1 when !entity.IsDead:
                entity.Health = mRandom.Next(1, MAX_HEALTH);
                mServer.AddEvent(AOIType.EntityHp, id, ("hpMax", MAX_HEALTH), ("hp", entity.Health));
                break;
            case 2 when !entity.IsDead:
                entity.IsDead = true;
                entity.Health = 0;
                mServer.AddEvent(AOIType.EntityDie, id, ("isSoul", 0));
                break;
            case 2 when entity.IsPlayer:
                entity.IsDead = false;
                entity.Health = MAX_HEALTH;
                mServer.AddEvent(AOIType.EntityRevive, id);
                break;
            case 3 or 4:
                ToggleBuff(id, entity);
                break;
            case 5 when !entity.IsDead:
                mServer.AddEvent(AOIType.EntitySkillNew, id,
                    ("exprId", entity.IsPlayer ? LUNGE : BUTT), ("pos", entity.Position), ("forward", Vector3.UnitZ));
                break;
            case 6 when !entity.IsDead:
                entity.Position = GetRandomPosition();
                mServer.AddEvent(AOIType.TransmitPosition, id, ("pos", entity.Position));
                break;
            case > 6 when !entity.IsDead:
                AddWalk(id, entity);
                break;
        }
    }

    private void CreateEntity(long id)
    {
        var entity = new ServerEntity { IsPlayer = mRandom.Next(2) == 0, Position = GetRandomPosition() };
        mEntities[id] = entity;
        SpObject props = ServerEvents.CreateRecord(("hpMax", MAX_HEALTH), ("hp", entity.Health));
        int type = entity.IsPlayer ? EntityType.Player : EntityType.Monster;
        string extra = entity.IsPlayer
            ? mServer.Encode("PlayerExtraInfo", ("extraAttr", props))
            : mServer.Encode("MonsterExtraInfo", ("isAppearing", false), ("extraAttr", props));
        mServer.AddEntity(id, type, entity.Position, ("extra", extra));
    }

    /// <summary>Removes a random buff if the entity has it, and otherwise adds it.</summary>
    private void ToggleBuff(long id, ServerEntity entity)
    {
        int buff = mBuffs[mRandom.Next(mBuffs.Length)];
        bool wasRemoved = entity.Buffs.Remove(buff);
        if (wasRemoved)
        {
            mServer.AddEvent(AOIType.BuffRemove, id, ("id", buff));
            return;
        }
        entity.Buffs.Add(buff);
        mServer.AddEvent(AOIType.BuffAdd, id, ("info", ServerEvents.CreateBuff(buff)));
    }

    private void AddWalk(long id, ServerEntity entity)
    {
        Vector3 start = entity.Position;
        entity.Position = GetRandomPosition();
        mServer.AddEvent(AOIType.EntityMove, id, ServerEvents.CreateMove(start, entity.Position, Vector3.UnitZ));
    }

    private Vector3 GetRandomPosition() => new(mRandom.Next(-8, 9), 0, mRandom.Next(-8, 9));
}
