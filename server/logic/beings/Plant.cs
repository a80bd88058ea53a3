/*
 * Turns a plant's table row into a thing to be picked, and after each picking lets the same object
 * enter its place again.
 */
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>What grows somewhere, and grows again after somebody has picked it.</summary>
internal sealed class Plant : Thing
{
    /// <summary>
    /// Seconds, read once and shared by all plants.
    /// </summary>
    private static readonly float mAbsence = Tables.Parameters.GetFloat("plantAbsence");

    private readonly PlantConfig mRow;

    public Plant(World world, PlantDistributeConfig home) : base(world)
    {
        // The home's configId must have a row; nothing checks that here.
        mRow = Tables.Find<PlantConfig>(ResourceDefine.PlantCfg, home.configId)!;
        Settle(home);
    }

    public override int Item => mRow.crop;
    public override string Name => mRow.name ?? "";

    protected override int Kind => Data.EntityType.Plant;
    protected override long Row => mRow.configId;

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("extraAttr", ProtoHelper.GetObj());
        // Written as text, so extra must be complete by now.
        record.Insert("extra", World.Schema.ToText("PlantExtraInfo", extra));
    }

    protected override void OnTaken(Place place) => World.Schedule.After(mAbsence, () => place.Enter(this));
}
