using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>
/// Creates random events around the hero: players and monsters appear, walk, fight, die, are revived and disappear. The
/// same seed always creates the same events. This class also records the state of each entity, with which the client must
/// agree at the end.
/// </summary>
internal sealed class RandomEvents
{
    private const int TICKS_PER_SECOND = 10;
    private const int FRAMES_PER_TICK = 3;

    private const long FIRST_ID = 100;
    private const long MAX_HEALTH = 1000;
    /// <summary>All entities are in a square with this side length, in metres.</summary>
    private const float AREA = 30;
    private const float SPEED = 5;
    /// <summary>The duration of a walk in seconds.</summary>
    private const float WALK_TIME = 0.3f;
    private const int SKILL = 102;

    /// <summary>The duration of buffs in milliseconds. No test lasts so long.</summary>
    private const int BUFF_DURATION = 2_000_000_000;

    private static readonly int[] mBuffs = [101, 102, 103, 105, 301];

    private readonly Random mRandom;
    private readonly Entity[] mEntities;
    private readonly ServerEvents mServer;

    public RandomEvents(int seed, int players, int monsters, ServerEvents server)
    {
        mRandom = new Random(seed);
        mServer = server;
        mEntities =
        [
            .. Enumerable.Range(0, players + monsters).Select(i => new Entity(FIRST_ID + i, isMonster: i >= players)),
        ];
    }

    /// <summary>Sends the events of several seconds.</summary>
    /// <param name="runFrame">Runs one frame of the client.</param>
    public void Send(int seconds, Action runFrame)
    {
        for (int tick = 0; tick < seconds * TICKS_PER_SECOND; tick++)
        {
            AddTick();
            mServer.Send();
            for (int i = 0; i < FRAMES_PER_TICK; i++)
                runFrame();
        }
    }

    /// <summary>Adds the events of a tenth of a second to the server's queue. Each entity does at most one thing.</summary>
    public void AddTick()
    {
        foreach (Entity entity in mEntities)
        {
            double random = mRandom.NextDouble();
            if (!entity.Exists)
            {
                if (random < 0.05)
                    Add(entity);
            }
            else if (random < 0.003)
                Remove(entity);
            else if (entity.Health > 0)
                Act(entity, random);
            else if (random < 0.05)
                Revive(entity);
        }
        AddPushEvent(mRandom.Next(200));
    }

    /// <summary>Returns the state that each entity must have, one in each line.</summary>
    public string GetExpectedState() => Join(mEntities.Where(entity => entity.Exists).Select(entity => Describe(
        entity.Id, entity.IsMonster, entity.Health, isDead: entity.Health == 0, entity.Gang, entity.Buffs.Order())));

    /// <summary>Returns the state that each entity has in the client, one in each line.</summary>
    public string GetClientState(SceneManager scene) => Join(
        mEntities.Where(entity => scene.IsEntityExist(entity.Id)).Select(entity =>
        {
            var data = (FightData)scene.GetEntityData(entity.Id)!;
            return Describe(data.id, data is MonsterData, data.coreProp.GetLongProp(PropDefine.hp), data.isDead,
                data.coreProp.GetLongProp(PropDefine.gangId), mBuffs.Where(buff => data.buffData.IsHaveBuff(buff, 0)));
        }));

    private void Add(Entity entity)
    {
        entity.Exists = true;
        entity.Health = MAX_HEALTH;
        entity.Buffs.Clear();
        entity.Position = ChoosePosition();
        entity.Gang = ChooseGang();
        // The entity is in a fight, because the client restores the health of monsters that aren't.
        SpObject attributes = ServerEvents.CreateRecord(
            ("gangId", entity.Gang), ("hpMax", MAX_HEALTH), ("hp", MAX_HEALTH), ("speed", 5), ("fightState", 1));
        string extraType = entity.IsMonster ? "MonsterExtraInfo" : "PlayerExtraInfo";
        mServer.AddEntity(entity.Id, entity.IsMonster ? EntityType.Monster : EntityType.Player, entity.Position,
            ("extra", mServer.Encode(extraType, ("extraAttr", attributes))));
    }

    private void Remove(Entity entity)
    {
        entity.Exists = false;
        mServer.AddEvent(AOIType.EntityDel, entity.Id);
    }

    private void Revive(Entity entity)
    {
        entity.Health = MAX_HEALTH;
        mServer.AddEvent(AOIType.EntityRevive, entity.Id);
        mServer.AddEvent(AOIType.EntityInfoChanged, entity.Id, ("extraAttr", ServerEvents.CreateRecord(("fightState", 1))));
    }

    private void Act(Entity entity, double random)
    {
        switch (random)
        {
            case < 0.35:
                Walk(entity);
                break;
            case < 0.36:
                mServer.AddEvent(AOIType.EntityRoll, entity.Id, ("pos", entity.Position));
                break;
            case < 0.365:
                mServer.AddEvent(AOIType.EntityFly, entity.Id, ("pos", entity.Position), ("duration", 50));
                break;
            case < 0.40:
                Attack(entity);
                break;
            case < 0.42:
                ChangeBuff(entity, mBuffs[mRandom.Next(mBuffs.Length)]);
                break;
            case < 0.425:
                entity.Gang = ChooseGang();
                mServer.AddEvent(AOIType.EntityInfoChanged, entity.Id,
                    ("extraAttr", ServerEvents.CreateRecord(("gangId", entity.Gang))));
                break;
            case < 0.427:
                entity.Position = ChoosePosition();
                mServer.AddEvent(AOIType.TransmitPosition, entity.Id, ("pos", entity.Position));
                break;
            case < 0.429:
                mServer.AddEvent(AOIType.EntityInterest, entity.Id, ("hpMax", MAX_HEALTH), ("hp", entity.Health));
                break;
        }
    }

    private void Walk(Entity entity)
    {
        // A small offset, so that the direction is never zero.
        Vector3 direction = Vector3.Normalize(ChoosePosition() - entity.Position + Vector3.UnitX * 0.001f);
        Vector3 target = entity.Position + direction * SPEED * WALK_TIME;
        mServer.AddEvent(AOIType.EntityMove, entity.Id, ("cur", entity.Position), ("tar", target),
            ("speed", ProtoHelper.ToSpObjFloat(SPEED)), ("isSkilling", 0));
        entity.Position = target;
    }

    /// <summary>Adds the events of an attack: the skill, its damage, and the target's new health.</summary>
    private void Attack(Entity entity)
    {
        Entity target = mEntities[mRandom.Next(mEntities.Length)];
        if (!target.Exists || target.Health == 0)
            return;
        mServer.AddEvent(AOIType.EntitySkillNew, entity.Id, ("exprId", SKILL), ("pos", entity.Position),
            ("forward", Vector3.UnitX), ("tars", ServerEvents.CreateList((int)target.Id)));
        long damage = Math.Min(target.Health, mRandom.Next(1, 300));
        bool isCritical = mRandom.Next(4) == 0;
        mServer.AddEvent(PushType.EntityDamage, ("eid", entity.Id), ("exprId", SKILL), ("step", 1), ("modelId", 1),
            ("list", ServerEvents.CreateList(ServerEvents.CreateRecord(
                ("eid", target.Id), ("damage", damage), ("isCrit", isCritical)))));
        target.Health -= damage;
        mServer.AddEvent(AOIType.EntityHp, target.Id, ("hpMax", MAX_HEALTH), ("hp", target.Health));
        if (target.Health == 0)
            mServer.AddEvent(AOIType.EntityDie, target.Id, ("isSoul", 0));
    }

    /// <summary>Removes a buff if the entity has it, otherwise adds it.</summary>
    private void ChangeBuff(Entity entity, int buff)
    {
        bool hadBuff = entity.Buffs.Remove(buff);
        if (hadBuff)
        {
            mServer.AddEvent(AOIType.BuffRemove, entity.Id, ("id", buff));
            return;
        }
        entity.Buffs.Add(buff);
        mServer.AddEvent(AOIType.BuffAdd, entity.Id, ("info", ServerEvents.CreateBuff(buff, BUFF_DURATION, entity.Id)));
    }

    /// <summary>Adds an event for the hero if the random number is small.</summary>
    private void AddPushEvent(int random)
    {
        long id = mEntities[mRandom.Next(mEntities.Length)].Id;
        switch (random)
        {
            case 0:
                mServer.AddEvent(PushType.PropsSync, ("extraAttr", ServerEvents.CreateRecord(("hp", mRandom.Next(1, 100)))));
                break;
            case 1:
                mServer.AddEvent(PushType.EntityAttr,
                    ("eid", id), ("attr", ServerEvents.CreateRecord(("atk", mRandom.Next(100)))));
                break;
            case 2:
                mServer.AddEvent(PushType.PositionRevise, ("pos", ProtoHelper.Vector3ToSpObj(ChoosePosition())));
                break;
            case 3:
                mServer.AddEvent(PushType.AddFightBack, ("eid", id));
                break;
            case 4:
                mServer.AddEvent(PushType.DecFightBack, ("eid", id));
                break;
            case 5:
                mServer.AddEvent(PushType.FeatureUpdate,
                    ("adds", ServerEvents.CreateList(101)), ("dels", ServerEvents.CreateList(101, 102)));
                break;
        }
    }

    private int ChooseGang() => mRandom.Next(1, 1000);

    private Vector3 ChoosePosition() =>
        new(MathF.Round((float)mRandom.NextDouble() * AREA), 0, MathF.Round((float)mRandom.NextDouble() * AREA));

    private static string Describe(long id, bool isMonster, long health, bool isDead, long gang, IEnumerable<int> buffs) =>
        $"{id} {(isMonster ? "monster" : "player")} health {health}{(isDead ? " dead" : "")} gang {gang} " +
        $"buffs {string.Join(' ', buffs)}";

    private static string Join(IEnumerable<string> lines) => string.Join('\n', lines);

    /// <summary>The state of an entity on the server.</summary>
    private sealed class Entity(long id, bool isMonster)
    {
        public readonly long Id = id;
        public readonly bool IsMonster = isMonster;
        public readonly HashSet<int> Buffs = [];
        public bool Exists;
        public Vector3 Position;
        public long Health;
        public long Gang;
    }
}
