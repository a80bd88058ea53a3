using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>Somebody to talk with. What he says is the scripts' business.</summary>
internal sealed class Person : Being
{
    private readonly World mWorld;
    private readonly NpcConfig mRow;

    public Person(World world, NpcDistributeConfig home) : base(world.NextId())
    {
        mWorld = world;
        mRow = Tables.Find<NpcConfig>(ResourceDefine.NpcCfg, home.configId)!;
        Settle(home);
    }

    /// <summary>The horse that he lends, as a row of "magical_list"; 0 for none.</summary>
    public int Lends => mRow.lends;

    public override string Name => mRow.name ?? "";

    protected override int Kind => Data.EntityType.Npc;
    protected override long Row => mRow.configId;

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("bornPos", ProtoHelper.Vector3ToSpObj(Position));
        extra.Insert("pathId", 0);
        record.Insert("extra", mWorld.Schema.ToText("NpcExtraInfo", extra));
    }
}
