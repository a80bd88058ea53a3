using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>A thing that lies there until somebody takes it, or nobody has for long.</summary>
internal sealed class Drop : Thing
{
    private static readonly float mLasts = Tables.Parameters.GetFloat("dropLasts");

    private readonly DropConfig mRow;
    private readonly Vector3 mFrom;
    /// <summary>0 when it is for all.</summary>
    private readonly long mOwner;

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
        ? row.drops.FirstOrDefault(item => player is not null && Goods.IsNewFor(player, item) && !Waits(place, item, player), last)
        : null;

    /// <summary>One lies there for him already, or a thief has his.</summary>
    public static bool Waits(Place place, int item, Hero hero) => place.Beings.Any(being =>
        being is Drop drop && drop.Item == item && drop.IsFor(hero) || being is Beast thief && thief.Loot.Contains((item, hero.Id)));

    /// <summary>It lies there for a while, for its owner or for all.</summary>
    public static void Leave(Place place, Vector3 from, int thing, Hero? owner)
    {
        var drop = new Drop(place.World, Tables.Find<DropConfig>(ResourceDefine.GoodsCfg, thing)!, from, owner?.Id ?? 0);
        place.Enter(drop);
        place.World.Schedule.After(mLasts, () => place.Leave(drop));
    }

    public override bool IsFor(Hero hero) => mOwner == 0 || mOwner == hero.Id;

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
