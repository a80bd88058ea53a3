using Engine;
using Kestrun.Game;
using Kestrun.Node;

namespace Kestrun.Tests.Flow;

/// <summary>Tests how the client handles a lost connection.</summary>
public sealed class SessionTests : ClientTest
{
    private const string RELOGIN = "relogin";
    private const string RECONNECT = "reconnect";
    private const string SHOW_WAIT_CIRCLE = "show wait circle";
    private const string HIDE_WAIT_CIRCLE = "hide wait circle";

    /// <summary>What has happened so far: events, and chains that have begun.</summary>
    private readonly List<string> mEvents = [];

    public SessionTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnNetError, (long type) => mEvents.Add(DescribeNetworkError(type)));
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnShowOrHideWaitCircle, args => mEvents.Add(args[0] is true ? SHOW_WAIT_CIRCLE : HIDE_WAIT_CIRCLE));
        // The first steps of the two chains. They never end, so the chains don't continue.
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.LoginOutGame, () => new EndlessStep(RELOGIN, mEvents));
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.GetServerMD5, () => new EndlessStep(RECONNECT, mEvents));
    }

    private static AppMgr App => GlobalContext.appMgr;

    [Fact]
    public void Before_the_game_a_lost_connection_causes_another_login()
    {
        App.OnNetworkError();
        Step(2);

        Assert.Equal([RELOGIN], mEvents);
    }

    [Fact]
    public void In_the_game_a_lost_connection_is_reported_to_the_scripts_once()
    {
        const int REASON = 7;
        // The player is in a scene.
        App.isLoadComplete = true;

        App.OnKickOut(REASON);
        App.OnNetworkError();

        Assert.Equal([DescribeNetworkError(REASON), HIDE_WAIT_CIRCLE], mEvents);
        Assert.True(App.isPauseLoop);
    }

    [Fact]
    public void A_reconnect_that_takes_too_long_ends_with_another_login()
    {
        App.Reconnect();
        Step(3);
        Assert.Equal([SHOW_WAIT_CIRCLE, RECONNECT], mEvents);
        Assert.True(App.isPauseLoop);

        // A reconnect may take 60 seconds.
        Step(frames: 2, seconds: 31);
        Step();
        Assert.Equal(RELOGIN, mEvents[^1]);
        Assert.False(App.isReconnecting);
        Assert.False(App.isPauseLoop);
    }

    [Fact]
    public void There_is_no_reconnect_in_offline_play()
    {
        GlobalConstant.IS_NETWORK = false;

        App.Reconnect();

        Assert.False(App.isPauseLoop);
        Assert.Empty(GlobalContext.chainNodeMgr.activeNodes);
    }

    [Fact]
    public void A_network_error_after_another_login_is_not_reported_to_the_scripts()
    {
        // The type of an error without a known reason.
        const int NO_REASON = -100;
        // The player was in a scene before the other login.
        App.isLoadComplete = true;
        App.Relogin(bReset: false);

        App.OnNetworkError();
        Step(2);

        Assert.DoesNotContain(DescribeNetworkError(NO_REASON), mEvents);
    }

    [Fact]
    public void Each_connection_that_is_lost_before_the_first_scene_causes_another_login()
    {
        for (int i = 0; i < 2; i++)
        {
            GlobalContext.Init(GlobalContext.ContextType.Update);
            EnterGame();
            App.OnNetworkError();
            Step(2);
        }

        Assert.Equal([RELOGIN, RELOGIN], mEvents);
    }

    /// <summary>Such a change would never begin, and it would prevent all later ones.</summary>
    [Fact]
    public void The_scene_can_not_be_changed_during_a_login_or_a_reconnect()
    {
        // The test loads no schemas, so the request of a change that begins can't be sent.
        ExpectErrors("request proto failure: tryScene");
        Assert.False(TryChangeScene());

        EnterGame();
        // Entering the game has begun a change itself, so end that one first.
        GlobalContext.flowManager.Stop();
        Assert.True(TryChangeScene());

        App.Reconnect();
        Assert.False(TryChangeScene());

        App.Relogin(bReset: false);
        Assert.False(TryChangeScene());

        static bool TryChangeScene()
        {
            GlobalContext.loginManager.playerInfo.mapId = 1001;
            GlobalContext.flowManager.ChangeScene(sceneId: 0, scenePos: default, type: 0, dungeonId: 0);
            return GlobalContext.flowManager.isRunning;
        }
    }

    /// <summary>Enters the game with a role, as at the end of a login.</summary>
    private static void EnterGame()
    {
        GlobalContext.loginManager.isLogicLogined = true;
        new DoLoginFlowNode().Excute();
    }

    private static string DescribeNetworkError(long type) => $"network error {type}";

    /// <summary>A step that adds its name to a list when it begins, and never ends.</summary>
    private sealed class EndlessStep(string name, List<string> started) : PNode(name)
    {
        public override void Excute()
        {
            if (TryBeginWork())
                started.Add(name);
        }
    }
}
