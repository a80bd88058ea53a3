using System.Numerics;

namespace Kestrun.Server;

/// <summary>A role that is being played.</summary>
internal sealed class Hero(LogicClient client, LogicSchema schema, Role role) : Being(FIRST_ID + role.Id)
{
    private const long FIRST_ID = 1_000_000;
    private const int KIND = 1;

    public LogicClient Client => client;
    public Role Role => role;

    /// <summary>The place that his client is loading.</summary>
    public Place? Destination { get; set; }

    public override Vector3 Position
    {
        get => Hundredths.ToVector(role.Position ?? [0, 0, 0]);
        set => role.Position = Hundredths.From(value);
    }

    public override void Describe(SpObject record)
    {
        record.Insert("etype", KIND);
        record.Insert("objId", (long)role.Prof);
        record.Insert("name", role.Name);
        record.Insert("prof", role.Prof);
        record.Insert("level", role.Level);
        record.InsertVector("pos", Position);
        record.InsertVector("forward", Vector3.UnitZ);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("extraAttr", Strength.Describe(role));
        record.Insert("extra", schema.ToText("PlayerExtraInfo", extra));
    }

    public override void Hear(byte[] record) => client.Tell(record);
}
