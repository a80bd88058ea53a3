using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>A kite that carries heroes through the air. A hero that takes hold of its line flies along a path.</summary>
internal sealed class Kite : WorldEntity
{
    /// <summary>
    /// The flights that several kites share, as rows of the table "jump_path". They end at different positions. A kite
    /// with one of these flights offers all of them. Any other kite offers only its own flight.
    /// </summary>
    private static readonly int[] mSharedFlights = Tables.Parameters.GetInts("kiteWays");

    private readonly World mWorld;
    private readonly DoodadConfig mRow;
    private readonly DoodadDistributeConfig mSpawn;

    private Kite(World world, DoodadDistributeConfig spawn) : base(world.CreateId())
    {
        mWorld = world;
        mSpawn = spawn;
        mRow = Tables.Find<DoodadConfig>(ResourceDefine.DoodadCfg, spawn.configId)!;
        TakeSpawnPosition(spawn);
    }

    /// <summary>The usual flight of this kite.</summary>
    public int FlightId => ((JumpBlockData)mSpawn.data!).jumpId;

    public override string Name => mRow.name ?? "";

    protected override int Kind => EntityType.Doodad;
    protected override long ConfigId => mRow.configId;

    public static IEnumerable<Kite> CreateAll(World world, int place) =>
        from spawn in Tables.GetInitialSpawns<DoodadDistributeConfig>(place, "doodad")
        where spawn.type == DoodadType.JumpBlock
        select new Kite(world, spawn);

    /// <summary>Returns whether this kite offers a flight.</summary>
    public bool HasFlight(int flight)
    {
        bool offersSharedFlights = mSharedFlights.Contains(FlightId);
        return flight == FlightId || offersSharedFlights && mSharedFlights.Contains(flight);
    }

    /// <summary>
    /// Lets a hero fly. The server moves the hero to the end of the flight at once, while clients still show the
    /// flight.
    /// </summary>
    public void StartFlight(Hero hero, int flight)
    {
        hero.IdleAction.Stop();
        hero.Riding.GetOff();
        List<JumpPathInfoConfig> parts = Tables.Find<JumpPathConfig>(ResourceDefine.JumpPathCfg, flight)!.paths;
        Vector3 end = Place!.Ground.FindNearest(MathHelper.ToVector3(parts[^1].downPos));
        hero.TurnTo(end);
        hero.Position = end;
        hero.PositionSync.WaitForFlight(parts.Sum(part => part.continueTime));
        Place.SendToOtherViewers(hero, AOIType.EntityInfoChanged, record =>
        {
            SpObject attributes = ProtoHelper.GetObj();
            attributes.Insert(PropDefine.jumpId, flight);
            record.Insert("extraAttr", attributes);
        });
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj(), flight = ProtoHelper.GetObj();
        flight.Insert("jumpId", FlightId);
        extra.Insert("ownerType", 0);
        extra.Insert("owner", 0);
        extra.Insert("doodadType", (int)DoodadType.JumpBlock);
        extra.Insert("distId", mSpawn.id);
        extra.Insert("extraData", mWorld.Schema.EncodeAsText("JumpInfo", flight));
        record.Insert("extra", mWorld.Schema.EncodeAsText("DoodadExtraInfo", extra));
    }
}
