namespace Kestrun.Tests.Net;

/// <summary>Tests of a scene change during which the server stops replying.</summary>
public sealed class SilentChangeTests : NetTest
{
    private const int SCENE = 5001;

    /// <summary>The requests that the client sends before the scene loads, in their order.</summary>
    private static readonly string[] mFirstRequests = ["tryScene", "getPlayerInfo"];

    [Theory]
    [InlineData("tryScene")]
    [InlineData("getPlayerInfo")]
    [InlineData("enterComplete")]
    public void A_missing_reply_ends_the_session(string unansweredRequest)
    {
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));
        // The client raises the event about a network error only if the player is in a scene.
        GlobalContext.appMgr.isLoadComplete = true;
        GlobalContext.flowManager.isFirstChangeScene = true;
        List<object?[]> errors = RecordEvents(KxEventType.OnNetError);
        var change = new ChangeController { sceneId = SCENE };
        change.DoLoop();
        foreach (string request in mFirstRequests.TakeWhile(request => request != unansweredRequest))
        {
            Proto.DoCallbackByName(request, CreateReply());
            change.DoLoop();
        }

        // One second before the end of the time limit, the client still waits.
        Step(frames: 1, seconds: ChangeController.REPLY_TIMEOUT - 1);
        change.DoLoop();
        Assert.Empty(errors);
        Assert.True(Network.IsConnected());

        Step(frames: 1, seconds: 2);
        change.DoLoop();
        // The second call must not report the same error again.
        change.DoLoop();
        Assert.Single(errors);
        Assert.False(Network.IsConnected());
        Assert.False(change.IsCompleted());
    }

    /// <summary>Creates a reply that contains what the client needs from both requests.</summary>
    private static SpObject CreateReply()
    {
        SpObject reply = ProtoHelper.GetObj();
        foreach (string member in (string[])["eid", "mapx", "mapy", "mapz", "dungeonId"])
            reply.Insert(member, 1L);
        reply.Insert("sceneId", SCENE);
        return reply;
    }
}
