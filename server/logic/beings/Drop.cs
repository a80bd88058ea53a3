using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>A thing that lies there until somebody takes it, or nobody has for long.</summary>
internal sealed class Drop : Being
{
    private static readonly float mLasts = Tables.Parameters.GetFloat("dropLasts");

    private readonly World mWorld;
    private readonly DropConfig mRow;
    private readonly Vector3 mFrom;
    private readonly long mOwner;

    private Drop(World world, DropConfig row, Vector3 from, long owner) : base(world.NextId())
    {
        mWorld = world;
        mRow = row;
        mFrom = from;
        mOwner = owner;
        float angle = world.Random.NextSingle() * MathF.Tau;
        Position = from + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle));
    }

    /// <summary>The item that it is for who takes it.</summary>
    public int Goods => mRow.goodsId;

    public override string Name => mRow.name!;

    protected override int Kind => Data.EntityType.Drop;
    protected override long Row => mRow.configId;

    /// <summary>What a beast leaves behind.</summary>
    /// <param name="row">The parameter "drops" with this number lists the rows of its things.</param>
    public static void Scatter(Being beast, int row, Fighter killer)
    {
        foreach (int thing in Tables.Parameters.GetInts($"drops{row}"))
        {
            Place place = beast.Place!;
            var drop = new Drop(killer.World, Tables.Find<DropConfig>(ResourceDefine.GoodsCfg, thing)!, beast.Position, killer.Id);
            place.Enter(drop);
            killer.World.Schedule.After(mLasts, () => place.Leave(drop));
        }
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("ownerId", mOwner);
        extra.Insert("origPos", ProtoHelper.Vector3ToSpObj(mFrom));
        extra.Insert("itemId", mRow.goodsId);
        record.Insert("extra", mWorld.Schema.ToText("LootExtraInfo", extra));
    }
}
