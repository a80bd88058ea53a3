using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>It blesses whoever touches it, each time in another way.</summary>
internal sealed class BannerStone : Being
{
    private static readonly int[] mBlessings = Tables.Parameters.GetInts("blessings");

    private readonly World mWorld;
    private readonly DoodadConfig mRow;

    private BannerStone(World world, DoodadConfig row, DoodadDistributeConfig home) : base(world.NextId())
    {
        mWorld = world;
        mRow = row;
        Settle(home);
    }

    public override string Name => mRow.name ?? "";

    protected override int Kind => EntityType.Doodad;
    protected override long Row => mRow.configId;

    /// <summary>Those of a place: things of the type that does nothing else.</summary>
    public static IEnumerable<BannerStone> In(World world, int place) =>
        from home in Tables.Settlers<DoodadDistributeConfig>(place, "doodad")
        let row = Tables.Find<DoodadConfig>(ResourceDefine.DoodadCfg, home.configId)!
        where row.doodadType == DoodadType.Default
        select new BannerStone(world, row, home);

    /// <summary>Who has one of them gets the next: whoever goes on touching it comes to know all.</summary>
    public void Bless(Hero hero)
    {
        int last = Array.FindIndex(mBlessings, hero.Buffs.Has);
        hero.Buffs.Give(mBlessings[last < 0 ? mWorld.Random.Next(mBlessings.Length) : (last + 1) % mBlessings.Length], hero);
    }
}
