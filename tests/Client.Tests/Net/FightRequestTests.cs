using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests.Net;

/// <summary>Tests of the requests that report the hero's fights to the server.</summary>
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

    /// <summary>IDs from <see cref="int.MaxValue"/> on belong to entities that exist only in this client.</summary>
    [Fact]
    public void A_skill_request_contains_only_targets_that_the_server_knows()
    {
        const long LAST_SERVER_ID = int.MaxValue - 1;
        ProtoHelper.SendAttackData(new AoiSkillData
        {
            skillID = 1203, seed = 77, step = 2, pos = new Vector3(1.239f, 0, -1.239f), forward = Vector3.UnitZ,
            targetList = [5, LAST_SERVER_ID, LAST_SERVER_ID + 1, LAST_SERVER_ID + 2],
        });

        SpObject request = ReceiveRequest();

        Assert.Equal(1203, request["skill"]!.AsInt());
        // The seed is the number of the attack, which the message calls "time".
        Assert.Equal(77, request["time"]!.AsInt());
        Assert.Equal(2, request["step"]!.AsInt());
        Assert.Equal(0, request["bullet"]!.AsInt());
        // Positions are sent in hundredths.
        Assert.Equal(new Vector3(1.23f, 0, -1.23f), ProtoHelper.ToVector3(request["pos"]!));
        Assert.Equal([5, LAST_SERVER_ID], ProtoHelper.ToLongArrays(request["tars"])!);
        // "eids" contains the entities of "reqList", which isn't set here.
        Assert.Null(ProtoHelper.ToLongArrays(request["eids"]));
    }

    [Fact]
    public void A_roll_request_contains_the_start_and_the_direction()
    {
        ProtoHelper.SendSprintData(new RollHandler { forward = Vector3.UnitX, pos = new Vector3(1, 2, 3) });

        SpObject request = ReceiveRequest();

        Assert.Equal(Vector3.UnitX, ProtoHelper.ToVector3(request["forward"]!));
        Assert.Equal(new Vector3(1, 2, 3), ProtoHelper.ToVector3(request["pos"]!));
    }

    private SpObject ReceiveRequest()
    {
        Until(() => mServer.Packets.Length > 0, "the request");
        return mServer.ReadRequests()[0].Content;
    }
}
