namespace Kestrun.Tests.Net;

/// <summary>A change of scene with a server that at some point says nothing more.</summary>
public sealed class SilentChangeTests : NetTest
{
    [Theory]
    [InlineData("tryScene")]
    [InlineData("getPlayerInfo")]
    [InlineData("enterComplete")]
    public void A_reply_that_does_not_come_ends_the_session(string lost)
    {
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));
        GlobalContext.appMgr.isLoadComplete = true;
        GlobalContext.flowManager.isFirstChangeScene = true;
        List<object?[]> errors = Listen(KxEventType.OnNetError);
        var change = new ChangeController { sceneId = 5001 };
        change.DoLoop();
        foreach (string request in new[] { "tryScene", "getPlayerInfo" }.TakeWhile(request => request != lost))
        {
            SpObject reply = ProtoHelper.GetObj();
            foreach (string member in new[] { "eid", "mapx", "mapy", "mapz", "dungeonId" })
                reply.Insert(member, 1L);
            reply.Insert("sceneId", 5001);
            Proto.DoCallbackByName(request, reply);
            change.DoLoop();
        }

        Step(1, ChangeController.REPLY_TIMEOUT - 1);
        change.DoLoop();
        Assert.Empty(errors);
        Assert.True(Network.IsConnected());
        Step(1, 2);
        change.DoLoop();
        change.DoLoop();
        Assert.Single(errors);
        Assert.False(Network.IsConnected());
        Assert.False(change.IsCompleted());
    }
}
