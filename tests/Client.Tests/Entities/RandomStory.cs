using System.Numerics;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Creates random events about the hero, other players, a monster, a deputy and a pet. Some events are sent twice, and some
/// come at the wrong moment. This class also records the state that each entity must have at the end.
/// </summary>
internal sealed class RandomStory
{
    /// <summary>The item that lets a player ride.</summary>
    public const int PONY_ITEM = 4;
    /// <summary>The ID of the path on which players jump to <see cref="JumpEnd"/>.</summary>
    public const int JUMP = 1;

    // Buffs: a faster walk, stronger hits, the model of a ram, invisibility, shorter cooldowns, and two that hold an entity.
    public const int TAILWIND = 101;
    private const int STONES_WEIGHT = 102;
    public const int RAMS_COAT = 103;
    public const int MIST_CLOAK = 104;
    private const int QUICK_HANDS = 105;
    public const int STUNNED = 201;
    public const int FROZEN = 202;

    // Rows of a monster and a pet, and skills of players and monsters.
    private const int MOSSRAM = 21;
    private const int KESTREL_PET = 401;
    private const int LUNGE = 101;
    private const int BUTT = 301;

    // Items: a hat for the deputy, and one that gives a pet the model of a kestrel.
    private const int HAT = 1;
    private const int KESTREL_LOOKS = 3;

    /// <summary>The ID of the player who owns the pet.</summary>
    private const int PET_OWNER = 100;

    private const int EVENTS = 40;
    private const int MAX_HEALTH = 1000;
    /// <summary>All positions are within this distance of the origin, along x and along z.</summary>
    private const float AREA = 5;
    /// <summary>The duration of a throw in hundredths of a second.</summary>
    private const int THROW_DURATION = 40;

    public static readonly Vector3 JumpEnd = new(0, 0, 4);
    public static readonly int[] Buffs = [TAILWIND, STONES_WEIGHT, RAMS_COAT, MIST_CLOAK, QUICK_HANDS, STUNNED, FROZEN];

    /// <summary>
    /// What players do until the server ends it, such as meditating: the property with which the server starts and ends it,
    /// and the state in which the player is.
    /// </summary>
    private static readonly (string Prop, int State)[] mActivities =
    [
        (PropDefine.impart, State.MEDITATION), (PropDefine.danceId, State.DANCEID), (PropDefine.emoji, State.EMOJI),
        (PropDefine.collectState, State.COLLECT),
    ];

    private readonly Random mRandom;
    private readonly ServerEvents mServer;

    /// <param name="server">Encodes the events. They aren't sent.</param>
    public RandomStory(int seed, ServerEvents server, long hero)
    {
        mRandom = new(seed);
        mServer = server;
        Entities =
        [
            new(hero, EntityType.Hero), new(PET_OWNER, EntityType.Player), new(101, EntityType.Player), new(102, EntityType.Monster),
            new(103, EntityType.Deputy), new(104, EntityType.Pet),
        ];
        foreach (Entity entity in Entities)
        {
            entity.Position = entity.IsHero ? default : GetRandomPosition();
            AddEntityEvent(entity);
        }
        for (int i = 0; i < EVENTS; i++)
            AddRandomEvent(Entities[mRandom.Next(Entities.Length)]);
        // At the end, all entities can move.
        foreach (Entity entity in Entities)
            EndHold(entity);
        Events = [.. server.QueuedEvents];
        server.QueuedEvents.Clear();
    }

    public Entity[] Entities { get; }

    /// <summary>All events in their order, in the form of <see cref="ServerEvents.QueuedEvents"/>.</summary>
    public List<(string Message, int Type, string Text)> Events { get; }

    /// <summary>An entity in the state that it has on the server.</summary>
    public sealed class Entity(long id, int etype)
    {
        public readonly long Id = id;
        public readonly int Type = etype;
        public readonly HashSet<int> Buffs = [];
        public Vector3 Position;
        public int Health = MAX_HEALTH;
        public int Team;
        public bool IsDead;
        /// <summary>True for a dead player who walks about as a soul.</summary>
        public bool IsSoul;
        public bool IsRiding;
        /// <summary>True from the beginning of a jump on. After that, the entity stays where the jump ends.</summary>
        public bool HasJumped;
        /// <summary>The property of the current activity, or null. See <see cref="mActivities"/>.</summary>
        public string? Activity;
        /// <summary>The events about this entity, for the message of a failed test.</summary>
        public readonly List<string> EventTexts = [];

        public bool IsHero => Type == EntityType.Hero;
        public bool IsPlayer => Type is EntityType.Hero or EntityType.Player;
        public bool IsHeld => Buffs.Contains(STUNNED) || Buffs.Contains(FROZEN);
        /// <summary>False for pets, because they follow their owners.</summary>
        public bool HasOwnPosition => Type != EntityType.Pet;

        /// <summary>Returns the state in which the entity must be on the client at the end.</summary>
        public int GetExpectedState()
        {
            if (IsDead && !IsSoul)
                return IsPlayer ? State.DIE : State.DISAPPEAR;
            foreach ((string prop, int state) in mActivities)
                if (prop == Activity)
                    return state;
            return State.STAND;
        }
    }

    /// <summary>Adds the event that creates an entity, in its current state. The hero already exists.</summary>
    public void AddEntityEvent(Entity entity)
    {
        if (entity.IsHero)
            return;
        List<(string, object)> props =
        [
            (PropDefine.hpMax, MAX_HEALTH), (PropDefine.hp, entity.Health), (PropDefine.fightState, 1),
            (PropDefine.teamId, entity.Team), (PropDefine.isSoul, entity.IsSoul ? 1 : 0),
        ];
        if (entity.IsRiding)
            props.Add((PropDefine.rideId, 1));
        if (entity.Activity is not null)
            props.Add((entity.Activity, GetActivityValue(entity.Activity, isActive: true)));
        SpObject attributes = ServerEvents.CreateRecord([.. props]);
        string extra = entity.Type switch
        {
            EntityType.Monster => mServer.Encode("MonsterExtraInfo", ("isAppearing", false), ("extraAttr", attributes)),
            EntityType.Deputy => mServer.Encode("DeputyExtraInfo",
                ("magicalList", ServerEvents.CreateList(HAT)), ("extraAttr", attributes)),
            EntityType.Pet => mServer.Encode("PetExtraInfo",
                ("ownerId", PET_OWNER), ("magicalList", ServerEvents.CreateList(KESTREL_LOOKS)), ("extraAttr", attributes)),
            _ => mServer.Encode("PlayerExtraInfo",
                ("magicalList", ServerEvents.CreateList(PONY_ITEM)), ("extraAttr", attributes)),
        };
        int row = entity.Type switch
        {
            EntityType.Monster => MOSSRAM,
            EntityType.Pet => KESTREL_PET,
            _ => 1,
        };
        SpObject buffs = ServerEvents.CreateList([.. entity.Buffs.Select(buff => ServerEvents.CreateBuff(buff))]);
        mServer.AddEntity(entity.Id, entity.Type, entity.Position, ("objId", row), ("extra", extra), ("buffs", buffs));
    }

    private void AddRandomEvent(Entity entity)
    {
        if (!entity.HasOwnPosition)
            ToggleBuff(entity, mRandom.Next(2) == 0 ? TAILWIND : QUICK_HANDS);
        else if (entity.IsDead && mRandom.Next(2) == 0)
            Revive(entity);
        else if (entity.IsDead)
            AddEvent(entity, AOIType.EntityDie, ("isSoul", entity.IsSoul ? 1 : 0));
        else if (entity.IsHeld)
            AddEventWhileHeld(entity);
        else
            AddEventWhileFree(entity);
    }

    /// <summary>Revives an entity, with the event for that or with an event about its health.</summary>
    private void Revive(Entity entity)
    {
        if (entity.IsSoul || mRandom.Next(2) == 0)
        {
            AddEvent(entity, AOIType.EntityRevive);
            entity.Health = MAX_HEALTH;
        }
        else
        {
            entity.Health = mRandom.Next(1, MAX_HEALTH);
            AddEvent(entity, AOIType.EntityHp, ("hpMax", MAX_HEALTH), ("hp", entity.Health));
        }
        entity.IsDead = false;
        entity.IsSoul = false;
    }

    /// <summary>Ends the hold, or sends a roll or a throw, which the client must ignore now.</summary>
    private void AddEventWhileHeld(Entity entity)
    {
        if (mRandom.Next(2) == 0)
            EndHold(entity);
        else if (entity.Buffs.Contains(FROZEN) && !entity.IsHero)
        {
            AOIType type = mRandom.Next(2) == 0 ? AOIType.EntityRoll : AOIType.EntityFly;
            AddEvent(entity, type, ("pos", GetRandomPosition()), ("duration", THROW_DURATION));
        }
    }

    private void EndHold(Entity entity)
    {
        foreach (int buff in (int[])[STUNNED, FROZEN])
            if (entity.Buffs.Contains(buff))
                ToggleBuff(entity, buff);
    }

    private void AddEventWhileFree(Entity entity)
    {
        // Only players have the last five cases.
        switch (mRandom.Next(entity.IsPlayer ? 14 : 9))
        {
            case 0 or 1 when !entity.IsHero:
                Walk(entity);
                break;
            case 2 when !entity.HasJumped:
                StandUp(entity);
                entity.Position = GetRandomPosition();
                AddEvent(entity, AOIType.EntityFly, ("pos", entity.Position), ("duration", THROW_DURATION));
                break;
            case 3:
                StandUp(entity);
                entity.Position = GetRandomPosition();
                AddEvent(entity, AOIType.TransmitPosition, ("pos", entity.Position));
                break;
            case 4 when !entity.IsHero && !entity.HasJumped:
                StandUp(entity);
                int skill = entity.Type == EntityType.Monster ? BUTT : LUNGE;
                AddEvent(entity, AOIType.EntitySkillNew,
                    ("exprId", skill), ("pos", entity.Position), ("forward", Vector3.UnitZ));
                break;
            case 5:
                entity.Health = mRandom.Next(1, MAX_HEALTH);
                AddEvent(entity, AOIType.EntityHp, ("hpMax", MAX_HEALTH), ("hp", entity.Health));
                break;
            case 6 when !entity.HasJumped:
                StandUp(entity);
                entity.IsDead = true;
                entity.IsSoul = entity.IsPlayer && mRandom.Next(3) == 0;
                entity.Health = 0;
                AddEvent(entity, AOIType.EntityDie, ("isSoul", entity.IsSoul ? 1 : 0));
                break;
            case 7 or 8:
                int buff = Buffs[mRandom.Next(Buffs.Length)];
                if (buff is RAMS_COAT or STUNNED or FROZEN)
                    StandUp(entity);
                ToggleBuff(entity, buff);
                break;
            case 9 when !entity.IsHero && !entity.HasJumped:
                StandUp(entity);
                entity.Position = GetRandomPosition();
                AddEvent(entity, AOIType.EntityRoll, ("pos", entity.Position), ("forward", Vector3.UnitZ));
                break;
            case 10:
                entity.Team = mRandom.Next(1, 9);
                AddPropEvent(entity, PropDefine.teamId, entity.Team);
                break;
            case 11 when !entity.Buffs.Contains(RAMS_COAT):
                StartActivity(entity);
                break;
            case 12 when !entity.Buffs.Contains(RAMS_COAT) && entity.Activity is null or PropDefine.impart:
                entity.IsRiding = !entity.IsRiding;
                AddPropEvent(entity, PropDefine.rideId, entity.IsRiding ? 1 : 0);
                break;
            case 13 when !entity.HasJumped && !entity.Buffs.Contains(RAMS_COAT) && !entity.IsHero:
                StandUp(entity);
                entity.HasJumped = true;
                entity.Position = JumpEnd;
                AddPropEvent(entity, PropDefine.jumpId, JUMP);
                break;
        }
    }

    /// <summary>Adds a walk in two parts. Not every server sends the direction that the entity faces at the end.</summary>
    private void Walk(Entity entity)
    {
        EndActivity(entity);
        Vector3 start = entity.Position;
        Vector3 end = GetRandomPosition();
        Vector3 middle = (start + end) / 2;
        entity.Position = end;
        AddMoveEvent(entity, start, middle, forward: null);
        if (mRandom.Next(2) == 0)
            AddMoveEvent(entity, middle, end, Vector3.UnitZ);
        else
            AddMoveEvent(entity, end, end, forward: null);
    }

    private void AddMoveEvent(Entity entity, Vector3 current, Vector3 target, Vector3? forward) =>
        AddEvent(entity, AOIType.EntityMove, ServerEvents.CreateMove(current, target, forward));

    private void StartActivity(Entity entity)
    {
        EndActivity(entity);
        string activity = mActivities[mRandom.Next(mActivities.Length)].Prop;
        // Meditating only interrupts a ride.
        if (activity != PropDefine.impart)
            StandUp(entity);
        entity.Activity = activity;
        AddPropEvent(entity, activity, GetActivityValue(activity, isActive: true));
    }

    /// <summary>Ends whatever could prevent the next action: the current activity, and riding.</summary>
    private void StandUp(Entity entity)
    {
        EndActivity(entity);
        if (entity.IsRiding)
            AddPropEvent(entity, PropDefine.rideId, 0);
        entity.IsRiding = false;
    }

    private void EndActivity(Entity entity)
    {
        if (entity.Activity is not null)
            AddPropEvent(entity, entity.Activity, GetActivityValue(entity.Activity, isActive: false));
        entity.Activity = null;
    }

    /// <summary>Returns the value of an activity's property. Gathering has a bool, the others have a number.</summary>
    private static object GetActivityValue(string activity, bool isActive)
    {
        if (activity == PropDefine.collectState)
            return isActive;
        return isActive ? 1 : 0;
    }

    /// <summary>Removes a buff if the entity has it, and otherwise adds it.</summary>
    private void ToggleBuff(Entity entity, int buff)
    {
        bool wasRemoved = entity.Buffs.Remove(buff);
        if (wasRemoved)
        {
            AddEvent(entity, AOIType.BuffRemove, ("id", buff));
            return;
        }
        entity.Buffs.Add(buff);
        AddEvent(entity, AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(buff)));
    }

    private void AddPropEvent(Entity entity, string prop, object value) =>
        AddEvent(entity, AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord((prop, value))));

    /// <summary>Adds an event. One in eight events is sent twice.</summary>
    private void AddEvent(Entity entity, AOIType type, params (string Name, object Value)[] values)
    {
        entity.EventTexts.Add($"{type} {string.Join(' ', values.Select(value => $"{value.Name} {Describe(value.Value)}"))}");
        mServer.AddEvent(type, entity.Id, values);
        if (mRandom.Next(8) == 0)
            mServer.QueuedEvents.Add(mServer.QueuedEvents[^1]);
    }

    private static object? Describe(object value) => value is SpObject record
        ? string.Join(' ', record.AsTable()!.Select(member => $"{member.Key} {member.Value!.Value}"))
        : value;

    private Vector3 GetRandomPosition() =>
        new(mRandom.NextSingle() * 2 * AREA - AREA, 0, mRandom.NextSingle() * 2 * AREA - AREA);
}
