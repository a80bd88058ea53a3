using System.Numerics;
using Engine;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>A scene with all who are in it.</summary>
internal sealed class Place
{
    private readonly MapConfig mRow;
    private readonly Lazy<NavMesh> mGround;
    private readonly Dictionary<long, Being> mBeings = [];
    /// <summary>Those of them whom somebody plays.</summary>
    private readonly List<Hero> mPlayers = [];

    public Place(World world, int id, MapConfig row)
    {
        World = world;
        mRow = row;
        mGround = Server.Ground.Of(row.sceneId);
        Id = id;
        if (IsOwn)
        {
            Guardian = Guardian.Of(this);
            return;
        }
        foreach (MonsterDistributeConfig home in Tables.Settlers<MonsterDistributeConfig>(id, "monster"))
            Enter(new Beast(world, home));
        foreach (NpcDistributeConfig home in Tables.Settlers<NpcDistributeConfig>(id, "npc"))
            Enter(new Person(world, home));
        foreach (PlantDistributeConfig home in Tables.Settlers<PlantDistributeConfig>(id, "plant"))
            Enter(new Plant(world, home));
        foreach (BannerStone stone in BannerStone.In(world, id))
            Enter(stone);
        foreach (Kite kite in Kite.In(world, id))
            Enter(kite);
    }

    public World World { get; }
    public int Id { get; }

    /// <summary>The client brings in those who live there, and leads them.</summary>
    public bool IsOwn => mRow.singleScene;

    /// <summary>Whom its hero fights there; null where there is nobody.</summary>
    public Guardian? Guardian { get; }

    public NavMesh Ground => mGround.Value;

    /// <summary>Where those appear who haven't been here before.</summary>
    public Vector3 Arrival => Choose(mRow.spawnPos!);

    /// <summary>Where those get up who were defeated.</summary>
    public Vector3 Shrine => Choose(mRow.revivePos!);

    /// <summary>One can come here from elsewhere.</summary>
    public bool IsEntrance(Vector3 place) => mRow.spawnPos!.Concat(mRow.revivePos!)
        .Select(MathHelper.ToVector3).Concat(World.ExitsIn(Id))
        .Any(known => Vector3.Distance(known, place) < 1);

    public IEnumerable<Being> Beings => mBeings.Values;

    public Being? Find(long id) => mBeings.GetValueOrDefault(id);

    public void Enter(Being being)
    {
        if (being.Place == this)
            return;
        being.Place?.Leave(being);
        mBeings.Add(being.Id, being);
        being.Place = this;
        byte[]? description = null;
        foreach (Hero player in mPlayers)
        {
            if (player.Sight.Notices(being))
                player.Hear(description ??= Describe(being));
        }
        if (being is Hero { Player: not null } hero)
        {
            mPlayers.Add(hero);
            hero.Sight.Look(this);
            hero.Kestrel!.Accompany();
            Theft.Remind(hero);
        }
        if (!IsOwn)
            (being as Fighter)?.BeginAnew();
    }

    public void Leave(Being being)
    {
        if (being.Place != this)
            return;
        (being as Hero)?.Saddle.GetOff();
        mBeings.Remove(being.Id);
        being.Place = null;
        if (being is Hero hero && mPlayers.Remove(hero))
        {
            hero.Sight.Forget();
            foreach (Drop drop in mBeings.Values.OfType<Drop>().Where(drop => drop.GoesWith(hero)).ToArray())
                Leave(drop);
        }
        byte[]? end = null;
        foreach (Hero player in mPlayers)
        {
            if (player.Sight.Loses(being))
                player.Hear(end ??= DescribeEnd(being));
        }
        (being as Hero)?.Kestrel?.Accompany();
    }

    public void Step(float seconds)
    {
        // Some come and go meanwhile.
        foreach (Being being in mBeings.Values.ToArray())
            Try(being, () => Step(being, seconds));
        foreach (Hero player in mPlayers)
            Try(player, () => player.Sight.Look(this));

        void Try(Being being, Action act) => World.Try(act, () => $"{being.GetType().Name} {being.Id} in place {Id}");
    }

    /// <summary>From this clients make it.</summary>
    public byte[] Describe(Being being) => World.Schema.Around(AOIType.EntityAdd, being.Id, being.Describe);

    /// <summary>By this they forget it.</summary>
    public byte[] DescribeEnd(Being being) => World.Schema.Around(AOIType.EntityDel, being.Id, _ => { });

    /// <summary>Tells all who see a being what happens to it, itself too.</summary>
    /// <param name="fill">Fills the record, which has the type of the kind's name.</param>
    public void Tell(Being being, AOIType kind, Action<SpObject> fill) =>
        Tell(being, isOwnToo: true, () => World.Schema.Around(kind, being.Id, fill));

    /// <summary>Tells all others who see a being what it does.</summary>
    public void TellOthers(Being being, AOIType kind, Action<SpObject> fill)
    {
        if (being.IsWatched)
            Tell(being, isOwnToo: false, () => World.Schema.Around(kind, being.Id, fill));
    }

    /// <summary>The same for events that players hear of for themselves.</summary>
    public void Tell(Being being, PushType kind, Action<SpObject> fill) =>
        Tell(being, isOwnToo: true, () => World.Schema.Push(kind, fill));

    public void Tell(Being being, ScriptEvent kind, Action<SpObject> fill) =>
        Tell(being, isOwnToo: true, () => World.Schema.Push(kind, fill));

    /// <summary>Most of what happens nobody sees: only what is told gets written.</summary>
    private void Tell(Being being, bool isOwnToo, Func<byte[]> write)
    {
        byte[]? record = null;
        foreach (Hero player in mPlayers)
        {
            if (player == being ? isOwnToo : player.Sight.Sees(being))
                player.Hear(record ??= write());
        }
    }

    private void Step(Being being, float seconds)
    {
        being.Step(seconds);
        if (being is not Fighter fighter)
            return;
        // Where his client decides, it knows alone which buffs he has.
        if (!IsOwn)
            fighter.StepData();
        // Who sits behind a rider is where that one is.
        if (fighter is not Hero { Saddle.IsGuest: true })
            fighter.Standing.Step();
    }

    private Vector3 Choose(float[][] positions) =>
        MathHelper.ToVector3(positions is [var only] ? only : positions[World.Random.Next(positions.Length)]);
}
