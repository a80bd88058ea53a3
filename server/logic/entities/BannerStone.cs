using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>A stone that gives a hero a blessing when the hero touches it. A blessing is a buff.</summary>
internal sealed class BannerStone : WorldEntity
{
    private static readonly int[] mBlessings = Tables.Parameters.GetInts("blessings");

    private readonly World mWorld;
    private readonly DoodadConfig mRow;

    private BannerStone(World world, DoodadConfig row, DoodadDistributeConfig spawn) : base(world.CreateId())
    {
        mWorld = world;
        mRow = row;
        TakeSpawnPosition(spawn);
    }

    public override string Name => mRow.name ?? "";

    protected override int Kind => EntityType.Doodad;
    protected override long ConfigId => mRow.configId;

    /// <summary>Creates the banner stones of a place.</summary>
    public static IEnumerable<BannerStone> CreateAll(World world, int place) =>
        from spawn in Tables.GetInitialSpawns<DoodadDistributeConfig>(place, "doodad")
        let row = Tables.Find<DoodadConfig>(ResourceDefine.DoodadCfg, spawn.configId)!
        // Objects ("doodads") have no special type for banner stones. So all objects of the default type are banner stones.
        where row.doodadType == DoodadType.Default
        select new BannerStone(world, row, spawn);

    /// <summary>
    /// Gives the hero a random blessing. A hero that already has a blessing gets the next one in the list instead, so
    /// that the player gets to know them all.
    /// </summary>
    public void Bless(Hero hero)
    {
        int current = Array.FindIndex(mBlessings, hero.Buffs.Has);
        int next = current < 0 ? mWorld.Random.Next(mBlessings.Length) : (current + 1) % mBlessings.Length;
        hero.Buffs.Add(mBlessings[next], hero);
    }
}
