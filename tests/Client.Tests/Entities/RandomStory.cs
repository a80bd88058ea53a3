using System.Numerics;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Makes up what happens to the hero, to players, beasts and companions, as a server of its own mind tells it: some things twice, some
/// at the wrong moment. It knows how everybody ends.
/// </summary>
internal sealed class RandomStory
{
    public const int PONY = 4, TAILWIND = 101, COAT = 103, CLOAK = 104, STUNNED = 201, FROZEN = 202, JUMP = 1;

    private const int HORSE = 1, DEEDS = 40, LIFE = 1000;
    private const float AREA = 5;

    public static readonly Vector3 Rock = new(0, 0, 4);

    public static readonly int[] Buffs = [TAILWIND, 102, COAT, CLOAK, 105, STUNNED, FROZEN];
    /// <summary>What people do until they are told to do so no more, and the state in which they do it.</summary>
    public static readonly (string Prop, int State)[] Pastimes =
    [
        (PropDefine.impart, State.MEDITATION), (PropDefine.danceId, State.DANCEID), (PropDefine.emoji, State.EMOJI),
        (PropDefine.collectState, State.COLLECT),
    ];

    private readonly Random mChance;
    private readonly ServerEvents mServer;

    /// <param name="server">Only puts it into words.</param>
    public RandomStory(int seed, ServerEvents server, long hero)
    {
        mChance = new(seed);
        mServer = server;
        Beings =
        [
            new(hero, EntityType.Hero), new(100, EntityType.Player), new(101, EntityType.Player), new(102, EntityType.Monster),
            new(103, EntityType.Deputy), new(104, EntityType.Pet),
        ];
        foreach (Being being in Beings)
        {
            being.Place = being.IsHero ? default : Somewhere();
            Introduce(being);
        }
        for (int i = 0; i < DEEDS; i++)
            Act(Beings[mChance.Next(Beings.Length)]);
        foreach (Being being in Beings)
            Free(being);
        Words = [.. server.QueuedEvents];
        server.QueuedEvents.Clear();
    }

    public Being[] Beings { get; }

    /// <summary>The whole story.</summary>
    public List<(string Batch, int Type, string Text)> Words { get; }

    /// <summary>One of them, and what the server knows of him.</summary>
    public sealed class Being(long id, int etype)
    {
        public readonly long Id = id;
        public readonly int Type = etype;
        public readonly HashSet<int> Buffs = [];
        public Vector3 Place;
        public int Life = LIFE, Team;
        public bool IsDead, IsSoul, Rides, HasJumped;
        public string? Pastime;
        /// <summary>What is said of him, for whoever wonders how he came to be what he is.</summary>
        public readonly List<string> Heard = [];

        public bool IsHero => Type == EntityType.Hero;
        public bool IsPerson => Type is EntityType.Hero or EntityType.Player;
        public bool IsHeld => Buffs.Contains(STUNNED) || Buffs.Contains(FROZEN);
        /// <summary>Pets go where their masters go.</summary>
        public bool HasPlace => Type != EntityType.Pet;

        public int State => IsDead && !IsSoul ? IsPerson ? Kestrun.Data.State.DIE : Kestrun.Data.State.DISAPPEAR
            : Array.Find(Pastimes, pastime => pastime.Prop == Pastime).State is > 0 and var busy ? busy
            : Kestrun.Data.State.STAND;
    }

    /// <summary>Somebody comes into view, as he is by now.</summary>
    public void Introduce(Being being)
    {
        if (being.IsHero)
            return;
        List<(string, object)> figures =
        [
            (PropDefine.hpMax, LIFE), (PropDefine.hp, being.Life), (PropDefine.fightState, 1), (PropDefine.teamId, being.Team),
            (PropDefine.isSoul, being.IsSoul ? 1 : 0),
        ];
        if (being.Rides)
            figures.Add((PropDefine.rideId, HORSE));
        if (being.Pastime is { } pastime)
            figures.Add((pastime, On(pastime)));
        SpObject attributes = ServerEvents.CreateRecord([.. figures]);
        string extra = being.Type switch
        {
            EntityType.Monster => mServer.Encode("MonsterExtraInfo", ("isAppearing", false), ("extraAttr", attributes)),
            EntityType.Deputy => mServer.Encode("DeputyExtraInfo", ("magicalList", ServerEvents.CreateList(1)), ("extraAttr", attributes)),
            EntityType.Pet => mServer.Encode("PetExtraInfo",
                ("ownerId", 100), ("magicalList", ServerEvents.CreateList(3)), ("extraAttr", attributes)),
            _ => mServer.Encode("PlayerExtraInfo", ("magicalList", ServerEvents.CreateList(PONY)), ("extraAttr", attributes)),
        };
        mServer.AddEntity(being.Id, being.Type, being.Place, ("objId", being.Type switch
        {
            EntityType.Monster => 21,
            EntityType.Pet => 401,
            _ => 1,
        }), ("extra", extra), ("buffs", ServerEvents.CreateList([.. being.Buffs.Select(buff => ServerEvents.CreateBuff(buff))])));
    }

    private void Act(Being being)
    {
        if (!being.HasPlace)
            ChangeBuff(being, mChance.Next(2) == 0 ? TAILWIND : 105);
        else if (being.IsDead && mChance.Next(2) == 0)
            Rise(being);
        else if (being.IsDead)
            Say(being, AOIType.EntityDie, ("isSoul", being.IsSoul ? 1 : 0));
        else if (being.IsHeld)
            Hold(being);
        else
            Live(being);
    }

    private void Rise(Being being)
    {
        if (being.IsSoul || mChance.Next(2) == 0)
        {
            Say(being, AOIType.EntityRevive);
            being.Life = LIFE;
        }
        else
        {
            being.Life = mChance.Next(1, LIFE);
            Say(being, AOIType.EntityHp, ("hpMax", LIFE), ("hp", being.Life));
        }
        being.IsDead = being.IsSoul = false;
    }

    /// <summary>What he is told meanwhile he takes for nothing.</summary>
    private void Hold(Being being)
    {
        if (mChance.Next(2) == 0)
            Free(being);
        else if (being.Buffs.Contains(FROZEN) && !being.IsHero)
            Say(being, mChance.Next(2) == 0 ? AOIType.EntityRoll : AOIType.EntityFly, ("pos", Somewhere()), ("duration", 40));
    }

    private void Free(Being being)
    {
        foreach (int buff in (int[])[STUNNED, FROZEN])
            if (being.Buffs.Contains(buff))
                ChangeBuff(being, buff);
    }

    private void Live(Being being)
    {
        switch (mChance.Next(being.IsPerson ? 14 : 9))
        {
            case 0 or 1 when !being.IsHero:
                Walk(being);
                break;
            case 2 when !being.HasJumped:
                GetUp(being);
                being.Place = Somewhere();
                Say(being, AOIType.EntityFly, ("pos", being.Place), ("duration", 40));
                break;
            case 3:
                GetUp(being);
                being.Place = Somewhere();
                Say(being, AOIType.TransmitPosition, ("pos", being.Place));
                break;
            case 4 when !being.IsHero && !being.HasJumped:
                GetUp(being);
                Say(being, AOIType.EntitySkillNew,
                    ("exprId", being.Type == EntityType.Monster ? 301 : 101), ("pos", being.Place), ("forward", Vector3.UnitZ));
                break;
            case 5:
                being.Life = mChance.Next(1, LIFE);
                Say(being, AOIType.EntityHp, ("hpMax", LIFE), ("hp", being.Life));
                break;
            case 6 when !being.HasJumped:
                GetUp(being);
                (being.IsDead, being.IsSoul, being.Life) = (true, being.IsPerson && mChance.Next(3) == 0, 0);
                Say(being, AOIType.EntityDie, ("isSoul", being.IsSoul ? 1 : 0));
                break;
            case 7 or 8:
                int buff = Buffs[mChance.Next(Buffs.Length)];
                if (buff is COAT or STUNNED or FROZEN)
                    GetUp(being);
                ChangeBuff(being, buff);
                break;
            case 9 when !being.IsHero && !being.HasJumped:
                GetUp(being);
                being.Place = Somewhere();
                Say(being, AOIType.EntityRoll, ("pos", being.Place), ("forward", Vector3.UnitZ));
                break;
            case 10:
                being.Team = mChance.Next(1, 9);
                Tell(being, (PropDefine.teamId, being.Team));
                break;
            case 11 when !being.Buffs.Contains(COAT):
                Rest(being);
                break;
            case 12 when !being.Buffs.Contains(COAT) && being.Pastime is null or PropDefine.impart:
                being.Rides = !being.Rides;
                Tell(being, (PropDefine.rideId, being.Rides ? HORSE : 0));
                break;
            case 13 when !being.HasJumped && !being.Buffs.Contains(COAT) && !being.IsHero:
                GetUp(being);
                (being.HasJumped, being.Place) = (true, Rock);
                Tell(being, (PropDefine.jumpId, JUMP));
                break;
        }
    }

    /// <summary>In two pieces. Not every server tells where he looks at their end.</summary>
    private void Walk(Being being)
    {
        EndPastime(being);
        Vector3 start = being.Place, end = being.Place = Somewhere(), middle = (start + end) / 2;
        Go(being, start, middle, null);
        if (mChance.Next(2) == 0)
            Go(being, middle, end, Vector3.UnitZ);
        else
            Go(being, end, end, null);
    }

    private void Go(Being being, Vector3 now, Vector3 target, Vector3? forward) =>
        Say(being, AOIType.EntityMove, ServerEvents.CreateMove(now, target, forward));

    private void Rest(Being being)
    {
        EndPastime(being);
        string pastime = Pastimes[mChance.Next(Pastimes.Length)].Prop;
        if (pastime != PropDefine.impart)
            GetUp(being);
        being.Pastime = pastime;
        Tell(being, (pastime, On(pastime)));
    }

    /// <summary>On his own feet, free for something else.</summary>
    private void GetUp(Being being)
    {
        EndPastime(being);
        if (being.Rides)
            Tell(being, (PropDefine.rideId, 0));
        being.Rides = false;
    }

    private void EndPastime(Being being)
    {
        if (being.Pastime is { } pastime)
            Tell(being, (pastime, pastime == PropDefine.collectState ? false : 0));
        being.Pastime = null;
    }

    private static object On(string pastime) => pastime == PropDefine.collectState ? true : 1;

    private void ChangeBuff(Being being, int buff)
    {
        if (being.Buffs.Remove(buff))
            Say(being, AOIType.BuffRemove, ("id", buff));
        else if (being.Buffs.Add(buff))
            Say(being, AOIType.BuffAdd, ("info", ServerEvents.CreateBuff(buff)));
    }

    private void Tell(Being being, params (string, object)[] figures) =>
        Say(being, AOIType.EntityInfoChanged, ("extraAttr", ServerEvents.CreateRecord(figures)));

    /// <summary>Now and then twice.</summary>
    private void Say(Being being, AOIType type, params (string, object)[] values)
    {
        being.Heard.Add($"{type} {string.Join(' ', values.Select(value => $"{value.Item1} {Write(value.Item2)}"))}");
        mServer.AddEvent(type, being.Id, values);
        if (mChance.Next(8) == 0)
            mServer.QueuedEvents.Add(mServer.QueuedEvents[^1]);
    }

    private static object? Write(object value) => value is SpObject record
        ? string.Join(' ', record.AsTable()!.Select(member => $"{member.Key} {member.Value!.Value}"))
        : value;

    private Vector3 Somewhere() => new(mChance.NextSingle() * 2 * AREA - AREA, 0, mChance.NextSingle() * 2 * AREA - AREA);
}
