using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests.Net;

/// <summary>What the hero's fights look like to the server.</summary>
public sealed class FightRequestTests : NetTest
{
    private readonly SilentServer mServer = new();

    public FightRequestTests() =>
        Assert.True(Network.Connect("127.0.0.1", mServer.Port, Proto.RecvProto, bLogin: false));

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    [Fact]
    public void A_skill_names_only_those_whom_the_server_knows()
    {
        ProtoHelper.SendAttackData(new AoiSkillData
        {
            skillID = 1203, seed = 77, step = 2, pos = new Vector3(1.239f, 0, -1.239f), forward = Vector3.UnitZ,
            targetList = [5, int.MaxValue - 1, int.MaxValue, int.MaxValue + 1L],
        });
        SpObject skill = Receive();
        Assert.Equal((1203, 77, 2, 0),
            (skill["skill"]!.AsInt(), skill["time"]!.AsInt(), skill["step"]!.AsInt(), skill["bullet"]!.AsInt()));
        Assert.Equal(new Vector3(1.23f, 0, -1.23f), ProtoHelper.ToVector3(skill["pos"]!));
        Assert.Equal([5, int.MaxValue - 1], ProtoHelper.ToLongArrays(skill["tars"])!);
        Assert.Null(ProtoHelper.ToLongArrays(skill["eids"]));
    }

    [Fact]
    public void A_roll_names_its_start_and_direction()
    {
        ProtoHelper.SendSprintData(new RollHandler { forward = Vector3.UnitX, pos = new Vector3(1, 2, 3) });
        SpObject roll = Receive();
        Assert.Equal(Vector3.UnitX, ProtoHelper.ToVector3(roll["forward"]!));
        Assert.Equal(new Vector3(1, 2, 3), ProtoHelper.ToVector3(roll["pos"]!));
    }

    private SpObject Receive()
    {
        Until(() => mServer.Packets.Length > 0, "the request");
        return mServer.ReadRequests()[0].Content;
    }
}
