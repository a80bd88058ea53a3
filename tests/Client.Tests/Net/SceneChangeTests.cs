using System.Numerics;
using Kestrun.Game;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Net;

/// <summary>A hero who is logged in changes scenes on the local server.</summary>
public sealed class SceneChangeTests : NetTest
{
    private const int VALLEY = 1001;

    private readonly Sessions mSessions = new();
    private readonly LoginServer mLoginServer;
    private readonly LogicServer mLogicServer;
    private readonly ChangeController mChange;

    public SceneChangeTests()
    {
        mLoginServer = new LoginServer(mSessions, SIGN);
        mLogicServer = new LogicServer(mSessions);
        ConnectHelper.connectParams = new ConnectParams(
            "127.0.0.1", mLoginServer.Port, "127.0.0.1", mLogicServer.Port, "player", "7", "", "Rowan", 2, 999, "0");
        ConnectHelper.ConnectLogin();
        Until(() => Login.subid > 0, "a session");
        ConnectHelper.ConnectLogic();
        Until(() => Login.isRolesFetched, "the roles");
        Login.EnterGame();
        Until(() => Login.isLogicLogined, "the role");
        mChange = new ChangeController { sceneId = VALLEY };
    }

    private static FlowManager Flow => GlobalContext.flowManager;

    public override void Dispose()
    {
        base.Dispose();
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }

    [Fact]
    public void The_first_change_fetches_the_player_and_waits_for_the_scene()
    {
        List<object?[]> ends = Listen(KxEventType.OnChangeSceneEnd);
        Flow.isFirstChangeScene = true;
        Flow.isRunning = true;
        Run(() => mChange.waitingForComplete);
        Assert.True(mChange.isSceneEntered);
        Assert.Equal([(long)VALLEY, true], Assert.Single(ends));
        PlayerInfo player = Login.playerInfo;
        Assert.Equal((VALLEY, "Rowan", 1), (player.mapId, player.name, player.level));
        Assert.True(player.entityId > 0 && player.timestamp > 0);
        Assert.False(mChange.IsCompleted());
        // What comes right behind the first reply is about the new scene, and the old one doesn't get it.
        Assert.True(Proto.specialPaused);

        mChange.isPaused = false;
        Run(() => GlobalContext.appMgr.isLoadComplete);
        Assert.True(mChange.IsCompleted());
        // The world's events may come now.
        Assert.False(Proto.specialPaused);
    }

    /// <summary>Somebody finds that he can't go on when the scene changes.</summary>
    [Fact]
    public void Who_ends_the_session_in_the_middle_of_a_change_stops_nobody()
    {
        int asked = 0;
        Flow.DoClean();
        for (int i = 0; i < 2; i++)
            Flow.AddFlowMgr(new Quitter(() => asked++));
        Flow.BeforeChangeScene();
        Assert.Equal(1, asked);
    }

    private sealed class Quitter(Action asked) : IKxFlow
    {
        public void DoLogin() { }
        public void DoLogout() { }
        public void DoDaily() { }
        public void DoChangeAfter() { }
        public void DoPauseLoop(bool bFlag) { }

        public void DoChangeBefore()
        {
            asked();
            Flow.DoClean();
        }
    }

    [Fact]
    public void A_refused_change_shows_the_servers_code()
    {
        List<object?[]> ends = Listen(KxEventType.OnChangeSceneEnd);
        mChange.sceneId = 4;
        Run(mChange.IsCompleted);
        Assert.Equal(304, mChange.errorCode);
        Assert.Equal([4L, false], Assert.Single(ends));
    }

    /// <summary>Or he would come there without anything that the server knows of him.</summary>
    [Fact]
    public void Who_is_refused_his_first_place_still_fetches_his_hero_on_the_way_to_another()
    {
        ExpectErrors("change scene failure: 304");
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        GlobalContext.appMgr.isLoadComplete = true;
        Flow.isFirstChangeScene = true;
        Flow.ChangeScene(4, default, 0, 0);
        Until(() => !Flow.isRunning, "the refusal");
        Flow.isRunning = true;
        var next = new ChangeController { sceneId = VALLEY };
        Until(() =>
        {
            next.DoLoop();
            return next.waitingForComplete;
        }, "the next place");
        Assert.True(Login.playerInfo.timestamp > 0);
    }

    [Fact]
    public void A_reply_that_can_not_be_read_ends_the_change_and_the_session()
    {
        GlobalContext.appMgr.isLoadComplete = true;
        List<object?[]> lost = Listen(KxEventType.OnNetError);
        List<object?[]> ends = Listen(KxEventType.OnChangeSceneEnd);
        SpObject reply = ProtoHelper.GetObj();
        reply.Insert("eid", 5L);
        Proto.DoCallbackByName("tryScene", reply);
        mChange.DoLoop();
        Assert.True(mChange.IsCompleted());
        Assert.Equal([(long)VALLEY, false], Assert.Single(ends));
        Assert.Single(lost);
        Assert.Equal("enter scene error, parse data error", Errors[^1]);
    }

    /// <summary>Replies without parsers of their own share a record.</summary>
    [Fact]
    public void Another_reply_does_not_turn_a_refusal_into_a_success()
    {
        mChange.sceneId = 4;
        mChange.DoLoop();
        bool isRefused = false;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnChangeSceneEnd, (long _, bool isDone) => isRefused = !isDone);
        Until(() => isRefused, "the refusal");
        float ping = Proto.ping;
        Proto.FetchServerTime();
        Until(() => Proto.ping != ping || ping > 0, "the clock");
        mChange.DoLoop();
        Assert.Equal(304, mChange.errorCode);
    }

    [Fact]
    public void Players_in_a_scene_see_each_other_come_move_and_go()
    {
        var seen = new List<string>();
        ProtoHelper.RegProto("aoiEvent", proto =>
        {
            foreach (var (_, entry) in proto.originObj!["msgList"]!.AsTable()!)
            {
                var kind = (AOIType)entry!["type"]!.AsInt();
                SpObject record = ProtoHelper.DecodeMsg(entry["msg"]!.AsString()!, kind.ToString())!;
                seen.Add($"{kind} {record["eid"]!.AsLong()} {record["name"]?.AsString()}{record["tarx"]?.AsLong()}");
            }
        });
        Run(mChange.IsCompleted);
        Until(() => GlobalContext.appMgr.isLoadComplete, "the arrival");

        long id;
        using (var bot = new Bot(mSessions, mLogicServer.Port, "Wren", VALLEY))
        {
            id = bot.EntityId;
            bot.Move(new Vector3(-5, 0.5f, 17.5f), new Vector3(-4, 0.5f, 17.5f));
        }

        IEnumerable<string> done = seen.Where(told => told.Contains($" {id} "));
        Until(() => done.Count() == 3, "what the other player did");
        Assert.Equal([$"EntityAdd {id} Wren", $"EntityMove {id} -400", $"EntityDel {id} "], done);
    }

    private void Run(Func<bool> isDone) => Until(() =>
    {
        mChange.DoLoop();
        return isDone();
    }, "the change");
}
