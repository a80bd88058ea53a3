/*
 * Builds a pickable plant from its spawn point and config row, and puts the same object back into
 * its place some time after Pickup.PickUp has removed it.
 */
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>A plant that heroes can pick. It grows again after a while.</summary>
internal sealed class Plant : Pickup
{
    private static readonly float mRegrowTime = Tables.Parameters.GetFloat("plantAbsence");

    private readonly PlantConfig mRow;

    public Plant(World world, PlantDistributeConfig spawn) : base(world)
    {
        // A missing row isn't reported here; if the lookup gives null, reading ItemId, Name or
        // ConfigId fails later.
        mRow = Tables.Find<PlantConfig>(ResourceDefine.PlantCfg, spawn.configId)!;
        TakeSpawnPosition(spawn);
    }

    public override int ItemId => mRow.crop;
    public override string Name => mRow.name ?? "";

    protected override int Kind => Data.EntityType.Plant;
    protected override long ConfigId => mRow.configId;

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("extraAttr", ProtoHelper.GetObj());
        record.Insert("extra", World.Schema.EncodeAsText("PlantExtraInfo", extra));
    }

    /// <summary>
    /// PickUp calls this after removing the plant and setting IsAvailable again, so the returning
    /// plant keeps its ID and position and can be picked at once.
    /// </summary>
    protected override void OnTaken(Place place) => World.Schedule.RunAfter(mRegrowTime, () => place.Add(this));
}
