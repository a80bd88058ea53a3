using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>A character that heroes can talk to. The scripts on the clients decide what it says.</summary>
internal sealed class Npc : WorldEntity
{
    private readonly World mWorld;
    private readonly NpcConfig mRow;

    public Npc(World world, NpcDistributeConfig spawn) : base(world.CreateId())
    {
        mWorld = world;
        mRow = Tables.Find<NpcConfig>(ResourceDefine.NpcCfg, spawn.configId)!;
        TakeSpawnPosition(spawn);
    }

    /// <summary>The horse that the character lends to heroes, as a row of "magical_list"; 0 if it lends none.</summary>
    public int HorseToLend => mRow.lends;

    public override string Name => mRow.name ?? "";

    protected override int Kind => Data.EntityType.Npc;
    protected override long ConfigId => mRow.configId;

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("bornPos", ProtoHelper.Vector3ToSpObj(Position));
        extra.Insert("pathId", 0);
        record.Insert("extra", mWorld.Schema.EncodeAsText("NpcExtraInfo", extra));
    }
}
