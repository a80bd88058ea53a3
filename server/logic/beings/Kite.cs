using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>A kite on its line. It lifts whoever takes hold of that on a way through the air.</summary>
internal sealed class Kite : Being
{
    /// <summary>
    /// Rows of the table "jump_path", each with a place of its own to land at. A kite that has one of them leads on all; any other one
    /// only on its own.
    /// </summary>
    private static readonly int[] mWays = Tables.Parameters.GetInts("kiteWays");

    private readonly World mWorld;
    private readonly DoodadConfig mRow;
    private readonly DoodadDistributeConfig mHome;

    private Kite(World world, DoodadDistributeConfig home) : base(world.NextId())
    {
        mWorld = world;
        mHome = home;
        mRow = Tables.Find<DoodadConfig>(ResourceDefine.DoodadCfg, home.configId)!;
        Settle(home);
    }

    /// <summary>The usual one.</summary>
    public int Way => ((JumpBlockData)mHome.data!).jumpId;

    public override string Name => mRow.name ?? "";

    protected override int Kind => EntityType.Doodad;
    protected override long Row => mRow.configId;

    public static IEnumerable<Kite> In(World world, int place) =>
        from home in Tables.Settlers<DoodadDistributeConfig>(place, "doodad")
        where home.type == DoodadType.JumpBlock
        select new Kite(world, home);

    public bool Leads(int way) => way == Way || mWays.Contains(way) && mWays.Contains(Way);

    /// <summary>His own client lets him rise at once; here he is where he will land.</summary>
    public void Lift(Hero hero, int way)
    {
        hero.Pastime.End();
        hero.Saddle.GetOff();
        List<JumpPathInfoConfig> parts = Tables.Find<JumpPathConfig>(ResourceDefine.JumpPathCfg, way)!.paths;
        Vector3 end = Place!.Ground.FindNearest(MathHelper.ToVector3(parts[^1].downPos));
        hero.Face(end);
        hero.Position = end;
        hero.Standing.Fly(parts.Sum(part => part.continueTime));
        Place.TellOthers(hero, AOIType.EntityInfoChanged, record =>
        {
            SpObject attributes = ProtoHelper.GetObj();
            attributes.Insert(PropDefine.jumpId, way);
            record.Insert("extraAttr", attributes);
        });
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj(), way = ProtoHelper.GetObj();
        way.Insert("jumpId", Way);
        extra.Insert("ownerType", 0);
        extra.Insert("owner", 0);
        extra.Insert("doodadType", (int)DoodadType.JumpBlock);
        extra.Insert("distId", mHome.id);
        extra.Insert("extraData", mWorld.Schema.ToText("JumpInfo", way));
        record.Insert("extra", mWorld.Schema.ToText("DoodadExtraInfo", extra));
    }
}
