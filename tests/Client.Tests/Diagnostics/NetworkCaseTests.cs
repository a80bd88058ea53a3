using Engine;
using Kestrun.Tests.Net;

namespace Kestrun.Tests.Diagnostics;

/// <summary>
/// Tests the measurement of the server's delays. The server only records the requests, and the test sends the answers.
/// </summary>
public sealed class NetworkCaseTests : NetTest
{
    private readonly SilentServer mServer = new();
    /// <summary>The lines of each result in the log.</summary>
    private readonly List<string[]> mResults = [];

    public NetworkCaseTests()
    {
        Assert.True(Network.Connect("127.0.0.1", mServer.Port, Proto.RecvProto, bLogin: false));
        Log.Received += line =>
        {
            if (line.Text.StartsWith("case: ", StringComparison.Ordinal))
                mResults.Add(line.Text.Split('\n'));
        };
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    [Fact]
    public void A_measurement_ends_with_a_result_when_each_request_has_its_three_answers()
    {
        // The first measurement sends 100 requests, the second one 200.
        const int FIRST_COUNT = 100, SECOND_COUNT = 200;
        GlobalContext.caseManager.Run("TestNetworkCase", "");
        List<SpObject> requests = WaitForRequests(FIRST_COUNT);
        Assert.Equal(Enumerable.Range(1, FIRST_COUNT), requests.Select(request => request["index"]!.AsInt()));
        string measurementId = requests[0]["guid"]!.AsString()!;

        // Send all answers except the last one.
        for (int i = 1; i <= FIRST_COUNT; i++)
        {
            SendReply(i, measurementId);
            SendPushEvent(i, measurementId);
            if (i < FIRST_COUNT)
                SendAoiEvent(i, measurementId);
            // A second answer to the same request, and answers to other measurements, don't count.
            SendPushEvent(1, measurementId);
            SendPushEvent(i, "another measurement");
        }
        Step(3);
        Assert.Empty(mResults);

        SendAoiEvent(FIRST_COUNT, measurementId);
        List<SpObject> allRequests = WaitForRequests(FIRST_COUNT + SECOND_COUNT);
        string[] result = Assert.Single(mResults);
        Assert.Equal("case: 1 * 100 = 100", result[0]);
        Assert.Equal(["resp", "push", "aoi"], result[1..].Select(line => line.Split(": ")[0]));

        List<SpObject> nextRequests = allRequests[FIRST_COUNT..];
        Assert.Equal(Enumerable.Range(1, SECOND_COUNT), nextRequests.Select(request => request["index"]!.AsInt()));
        Assert.NotEqual(measurementId, nextRequests[0]["guid"]!.AsString());
    }

    /// <summary>Waits until the server has received this many requests, and returns all of them.</summary>
    private List<SpObject> WaitForRequests(int count)
    {
        Until(() => mServer.Packets.Length >= count, $"{count} requests");
        return [.. mServer.ReadRequests().Select(request => request.Content)];
    }

    private static void SendReply(int index, string measurementId)
    {
        SpObject reply = ProtoHelper.GetObj();
        reply.Insert("index", index);
        reply.Insert("timestamp", Test.NetworkCase.GetCurTime());
        reply.Insert("guid", measurementId);
        Proto.DoCallbackByName("testReq", reply);
    }

    private static void SendPushEvent(int index, string measurementId) =>
        SendEvent(KxEventType.OnTestRecvPush, index, measurementId);

    private static void SendAoiEvent(int index, string measurementId) =>
        SendEvent(KxEventType.OnTestRecvAoi, index, measurementId);

    private static void SendEvent(KxEventType type, int index, string measurementId) =>
        GlobalContext.eventDispatcher.Execute(type, [index, Test.NetworkCase.GetCurTime(), measurementId]);
}
