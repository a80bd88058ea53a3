using Engine;
using Kestrun.Tests.Net;

namespace Kestrun.Tests.Diagnostics;

/// <summary>The way to the server and back is measured, with a server that answers when the test says so.</summary>
public sealed class NetworkCaseTests : NetTest
{
    private readonly SilentServer mServer = new();
    private readonly List<string[]> mReports = [];

    public NetworkCaseTests()
    {
        Assert.True(Network.Connect("127.0.0.1", mServer.Port, Proto.RecvProto, bLogin: false));
        Log.Received += line =>
        {
            if (line.Text.StartsWith("case: ", StringComparison.Ordinal))
                mReports.Add(line.Text.Split('\n'));
        };
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    [Fact]
    public void Each_load_ends_with_one_report_as_soon_as_every_answer_has_come_on_all_ways()
    {
        GlobalContext.caseManager.Run("TestNetworkCase", "");
        List<SpObject> load = Hear(100);
        Assert.Equal(Enumerable.Range(1, 100), load.Select(sample => sample["index"]!.AsInt()));
        string run = load[0]["guid"]!.AsString()!;

        for (int i = 1; i <= 100; i++)
        {
            Reply(i, run);
            Push(i, run);
            // Neither a second answer counts nor one to somebody else.
            Push(1, run);
            Push(i, "another one");
            if (i < 100)
                Echo(i, run);
        }
        Step(3);
        Assert.Empty(mReports);

        Echo(100, run);
        List<SpObject> next = Hear(300);
        Assert.Equal("case: 1 * 100 = 100", Assert.Single(mReports)[0]);
        Assert.Equal(["resp", "push", "aoi"], mReports[0][1..].Select(line => line.Split(": ")[0]));
        Assert.Equal(Enumerable.Range(1, 200), next[100..].Select(sample => sample["index"]!.AsInt()));
        Assert.NotEqual(run, next[100]["guid"]!.AsString());
    }

    private List<SpObject> Hear(int count)
    {
        Until(() => mServer.Packets.Length >= count, $"{count} requests");
        return [.. mServer.ReadRequests().Select(request => request.Content)];
    }

    private static void Reply(int index, string run)
    {
        SpObject reply = ProtoHelper.GetObj();
        reply.Insert("index", index);
        reply.Insert("timestamp", Test.NetworkCase.GetCurTime());
        reply.Insert("guid", run);
        Proto.DoCallbackByName("testReq", reply);
    }

    private static void Push(int index, string run) => Tell(KxEventType.OnTestRecvPush, index, run);
    private static void Echo(int index, string run) => Tell(KxEventType.OnTestRecvAoi, index, run);

    private static void Tell(KxEventType way, int index, string run) =>
        GlobalContext.eventDispatcher.Execute(way, [index, Test.NetworkCase.GetCurTime(), run]);
}
