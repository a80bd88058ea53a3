using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// A thing that lies there until somebody takes it. What its owner can wear waits for him, and goes with him when he leaves; all
/// else passes when nobody has wanted it for long.
/// </summary>
internal sealed class Drop : Thing
{
    private static readonly float mLasts = Tables.Parameters.GetFloat("dropLasts");
    /// <summary>For so many seconds before it passes, players see that it will.</summary>
    private static readonly float mBlinks = Tables.Parameters.GetFloat("dropBlinks");

    private readonly DropConfig mRow;
    private readonly Vector3 mFrom;
    /// <summary>0 when it is for all.</summary>
    private readonly long mOwner;
    /// <summary>It waits for him, and needn't pass.</summary>
    private bool mIsKept;

    private Drop(World world, DropConfig row, Vector3 from, long owner) : base(world)
    {
        mRow = row;
        mFrom = from;
        mOwner = owner;
        float angle = world.Random.NextSingle() * MathF.Tau;
        Position = from + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle));
    }

    public override int Item => mRow.configId;
    public override string Name => mRow.name ?? "";

    protected override int Kind => Data.EntityType.Drop;
    protected override long Row => mRow.configId;

    /// <summary>A beast leaves something behind for each player who has defeated it; without any, one thing for all.</summary>
    public static void Scatter(Beast beast, MonsterConfig row, Hero[] winners)
    {
        Place place = beast.Place!;
        foreach (Hero? winner in winners.DefaultIfEmpty(null))
            if (Choose(row, place, winner) is { } thing && (winner is null || !Theft.Try(beast, thing, winner)))
                Leave(place, beast.Position, thing, winner);
    }

    /// <summary>What a beast has for somebody; null if it never has anything.</summary>
    public static int? Choose(MonsterConfig row, Place place, Hero? player) => row.drops is [.., var last]
        ? row.drops.FirstOrDefault(item => player is not null && Goods.IsNewFor(player, item) && !IsStolen(place, item, player), last)
        : null;

    /// <summary>A thief has his.</summary>
    public static bool IsStolen(Place place, int item, Hero hero) =>
        place.Beings.OfType<Beast>().Any(thief => thief.Loot.Contains((item, hero.Id)));

    /// <summary>It lies there for its owner or for all.</summary>
    public static void Leave(Place place, Vector3 from, int thing, Hero? owner)
    {
        var drop = new Drop(place.World, Tables.Find<DropConfig>(ResourceDefine.GoodsCfg, thing)!, from, owner?.Id ?? 0);
        place.Enter(drop);
        drop.mIsKept = owner is not null && Goods.Keep(owner, thing);
        if (drop.mIsKept)
            return;
        place.World.Schedule.After(mLasts - mBlinks, () =>
            place.Tell(drop, ScriptEvent.Passes, record => record.Insert("eid", drop.Id)));
        place.World.Schedule.After(mLasts, drop.Pass);
    }

    /// <summary>It waits for nobody else, and he is leaving.</summary>
    public bool GoesWith(Hero hero) => mIsKept && mOwner == hero.Id;

    public override bool IsFor(Hero hero) => mOwner == 0 || mOwner == hero.Id;

    /// <summary>Unless somebody bends down for it just now.</summary>
    private void Pass()
    {
        if (IsFree)
            Place?.Leave(this);
        else
            World.Schedule.After(1, Pass);
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("ownerId", mOwner);
        extra.Insert("origPos", ProtoHelper.Vector3ToSpObj(mFrom));
        extra.Insert("itemId", Item);
        record.Insert("extra", World.Schema.ToText("LootExtraInfo", extra));
    }
}
