/*
 * Runs scene changes of the client against a login server and a logic server that the test class
 * creates itself, and checks the resulting state, events and error codes. The constructor takes a
 * hero through the whole login, so each test begins with a role that has entered the game. Most
 * tests then step a ChangeController with DoLoop, through RunUntil or RunToEnd, while others call
 * the FlowManager or hand a reply directly to Proto. The client's state is static (Login, Proto,
 * GlobalContext), so tests set the flags that they depend on before a change starts.
 */
using System.Numerics;
using Kestrun.Game;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Net;

/// <summary>Tests in which a hero that has logged in changes the scene on the local server.</summary>
public sealed class SceneChangeTests : NetTest
{
    private const int VALLEY = 1001;
    /// <summary>
    /// The logic server refuses this ID with Refusal.NO_SUCH_SCENE, whereas it accepts VALLEY.
    /// </summary>
    private const int UNKNOWN_SCENE = 4;

    /// <summary>
    /// Both servers and the Bot get this same object, so they all work with the same sessions.
    /// </summary>
    private readonly Sessions mSessions = new();
    private readonly LoginServer mLoginServer;
    private readonly LogicServer mLogicServer;
    private readonly ChangeController mChange;

    public SceneChangeTests()
    {
        mLoginServer = new LoginServer(mSessions, SIGN);
        mLogicServer = new LogicServer(mSessions);
        // The ports can be read only from servers that exist, so this comes after their creation
        // and before the first connection.
        SetConnectParams(mLoginServer.Port, mLogicServer.Port);
        ConnectHelper.ConnectLogin();
        // Each step of the login needs the result of the one before it: a subid above 0 for the
        // logic server, then the roles, then the entered game. Without the waits, the next request
        // would go out too early.
        Until(() => Login.subid > 0, "a session");
        ConnectHelper.ConnectLogic();
        Until(() => Login.isRolesFetched, "the roles");
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the login of the role");
        mChange = new ChangeController { sceneId = VALLEY };
    }

    private static FlowManager Flow => GlobalContext.flowManager;

    public override void Dispose()
    {
        // The servers still run while the base class cleans up.
        base.Dispose();
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }

    [Fact]
    public void The_first_change_fetches_the_players_data_and_waits_for_the_scene()
    {
        List<object?[]> changeEnds = RecordEvents(KxEventType.OnChangeSceneEnd);
        // The test steps the controller itself instead of calling Flow.ChangeScene, so it sets
        // these flags by hand. The first one makes the change request the player's data too.
        Flow.isFirstChangeScene = true;
        Flow.isRunning = true;

        RunUntil(mChange, () => mChange.waitingForComplete);
        Assert.True(mChange.isSceneEntered);
        Assert.False(mChange.IsCompleted());
        // The event about the end is raised when the scene has been entered, although IsCompleted
        // is still false at this point.
        AssertOneChangeEnded(changeEnds, VALLEY, isSuccess: true);
        PlayerInfo player = Login.playerInfo;
        Assert.Equal(VALLEY, player.mapId);
        Assert.Equal(HERO_NAME, player.name);
        Assert.Equal(1, player.level);
        Assert.True(player.entityId > 0);
        Assert.True(player.timestamp > 0);
        // From now on all events belong to the new scene, so they must wait until it is open.
        Assert.True(Proto.specialPaused);

        // The scene is open.
        mChange.isPaused = false;
        // Clearing isPaused lets the controller leave its waiting state. The further frames
        // complete the change and let the held events through again.
        RunUntil(mChange, () => GlobalContext.appMgr.isLoadComplete);
        Assert.True(mChange.IsCompleted());
        Assert.False(Proto.specialPaused);
    }

    [Fact]
    public void A_manager_can_end_the_session_before_a_scene_change()
    {
        int callCount = 0;
        // Removes managers that are already registered, so that the two added below are the only
        // ones that count.
        Flow.DoClean();
        for (int i = 0; i < 2; i++)
            Flow.AddFlowMgr(new SessionEnder(() => callCount++));

        Flow.BeforeChangeScene();

        // The second manager isn't called any more.
        Assert.Equal(1, callCount);
    }

    [Fact]
    public void A_refused_change_stores_the_code_of_the_server()
    {
        List<object?[]> changeEnds = RecordEvents(KxEventType.OnChangeSceneEnd);
        mChange.sceneId = UNKNOWN_SCENE;

        // A refusal completes the change as well, so this ends without a scene being entered.
        RunToEnd(mChange);

        Assert.Equal(Refusal.NO_SUCH_SCENE, mChange.errorCode);
        AssertOneChangeEnded(changeEnds, UNKNOWN_SCENE, isSuccess: false);
    }

    [Fact]
    public void The_players_data_is_still_fetched_after_the_first_change_was_refused()
    {
        ExpectErrors($"change scene failure: {Refusal.NO_SUCH_SCENE}");
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        GlobalContext.appMgr.isLoadComplete = true;
        Flow.isFirstChangeScene = true;
        Flow.ChangeScene(UNKNOWN_SCENE, scenePos: default, type: 0, dungeonId: 0);
        // Here the flow runs its own controller, so the test only waits and doesn't call DoLoop.
        Until(() => !Flow.isRunning, "the refusal");

        // Only the newest controller receives the server's replies. That is the one of the refused change now, so create
        // another one.
        var nextChange = new ChangeController { sceneId = VALLEY };
        // isFirstChangeScene isn't set again. It must have survived the refusal, otherwise this
        // change would skip the request for the player's data.
        Flow.isRunning = true;
        RunUntil(nextChange, () => nextChange.waitingForComplete);

        // Only the player's data contains the server's time.
        Assert.True(Login.playerInfo.timestamp > 0);
    }

    [Fact]
    public void A_reply_that_can_not_be_read_ends_the_change_and_the_session()
    {
        // The client raises the event about a network error only if the player is in a scene.
        GlobalContext.appMgr.isLoadComplete = true;
        List<object?[]> networkErrors = RecordEvents(KxEventType.OnNetError);
        List<object?[]> changeEnds = RecordEvents(KxEventType.OnChangeSceneEnd);
        // The reply contains only eid, so reading it fails. It goes straight to the callback
        // without any request to the server, and the following DoLoop handles the outcome.
        SpObject incompleteReply = ProtoHelper.GetObj();
        incompleteReply.Insert("eid", 5L);

        Proto.DoCallbackByName("tryScene", incompleteReply);
        mChange.DoLoop();

        Assert.True(mChange.IsCompleted());
        AssertOneChangeEnded(changeEnds, VALLEY, isSuccess: false);
        Assert.Single(networkErrors);
        Assert.Equal("enter scene error, parse data error", Errors[^1]);
    }

    /// <summary>Replies without a parser of their own are all read into the same object.</summary>
    [Fact]
    public void Another_reply_does_not_turn_a_refusal_into_a_success()
    {
        mChange.sceneId = UNKNOWN_SCENE;
        bool isRefused = false;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnChangeSceneEnd, (long _, bool isSuccess) => isRefused = !isSuccess);
        // This single call sends the request. The controller doesn't loop again until the other
        // reply has arrived, so it must rely on what it stored when the refusal came in, not on
        // the shared object.
        mChange.DoLoop();
        Until(() => isRefused, "the refusal");

        // The reply to this request is a success.
        bool hasOtherReply = false;
        ProtoHelper.RegProto("testReq", _ => hasOtherReply = true);
        ProtoHelper.SendTestProto(index: 1, timestamp: 2, guid: "x");
        Until(() => hasOtherReply, "the other reply");
        mChange.DoLoop();

        Assert.Equal(Refusal.NO_SUCH_SCENE, mChange.errorCode);
    }

    [Fact]
    public void The_client_receives_how_another_player_arrives_moves_and_leaves()
    {
        var events = new List<(AOIType Type, SpObject Record)>();
        // Registered before the hero enters the scene, so that no event is missed.
        ProtoHelper.RegProto("aoiEvent", proto =>
        {
            foreach (var (_, entry) in proto.originObj!["msgList"]!.AsTable()!)
            {
                // The msg of an entry is an encoded message itself. The name of the enum value,
                // such as "EntityMove", selects the type for decoding it.
                var type = (AOIType)entry!["type"]!.AsInt();
                events.Add((type, ProtoHelper.DecodeMsg(entry["msg"]!.AsString()!, type.ToString())!));
            }
        });
        RunToEnd(mChange);
        Until(() => GlobalContext.appMgr.isLoadComplete, "the arrival");

        var target = new Vector3(-4, 0.5f, 17.5f);
        // Declared outside the block, because the ID is still needed after the end of the block
        // has disposed the bot, which causes the EntityDel event.
        long otherId;
        using (var otherPlayer = new Bot(mSessions, mLogicServer.Port, "Wren", VALLEY))
        {
            otherId = otherPlayer.EntityId;
            otherPlayer.Move(new Vector3(-5, 0.5f, 17.5f), target);
        }

        Until(() => GetEventsOfOther().Length == 3, "the events of the other player");
        (AOIType Type, SpObject Record)[] received = GetEventsOfOther();
        Assert.Equal([AOIType.EntityAdd, AOIType.EntityMove, AOIType.EntityDel], received.Select(e => e.Type));
        Assert.Equal("Wren", received[0].Record["name"]!.AsString());
        Assert.Equal(target.X, ProtoHelper.ToFloat(received[1].Record["tarx"]!));

        (AOIType Type, SpObject Record)[] GetEventsOfOther() =>
            [.. events.Where(e => e.Record["eid"]!.AsLong() == otherId)];
    }

    /// <summary>Checks the events about the end of a scene change.</summary>
    private static void AssertOneChangeEnded(List<object?[]> changeEnds, int sceneId, bool isSuccess) =>
        Assert.Equal([(long)sceneId, isSuccess], Assert.Single(changeEnds));

    private void RunToEnd(ChangeController change) => RunUntil(change, change.IsCompleted);

    /// <summary>Runs the scene change frame by frame.</summary>
    private void RunUntil(ChangeController change, Func<bool> isDone) => Until(() =>
    {
        // The frame runs before the check, so at least one DoLoop happens even if the condition
        // already holds.
        change.DoLoop();
        return isDone();
    }, "the scene change");

    /// <summary>A manager that ends the session when a scene change begins.</summary>
    private sealed class SessionEnder(Action called) : IKxFlow
    {
        public void DoLogin() { }
        public void DoLogout() { }
        public void DoDaily() { }
        public void DoChangeAfter() { }
        public void DoPauseLoop(bool bFlag) { }

        public void DoChangeBefore()
        {
            // Counts the call first, then cleans the flow while BeforeChangeScene is still going
            // through its managers.
            called();
            Flow.DoClean();
        }
    }
}
