using Engine;
using Kestrun.Game;
using Kestrun.Node;

namespace Kestrun.Tests.Flow;

/// <summary>What becomes of a session whose connection is lost.</summary>
public sealed class SessionTests : ClientTest
{
    private readonly List<string> mHeard = [];

    public SessionTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        GlobalContext.eventDispatcher.Register(KxEventType.OnNetError, (long type) => mHeard.Add($"lost {type}"));
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnShowOrHideWaitCircle, args => mHeard.Add($"circle {args[0]}"));
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.LoginOutGame, () => new Note("relogin", mHeard));
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.GetServerMD5, () => new Note("reconnect", mHeard));
    }

    private static AppMgr App => GlobalContext.appMgr;

    [Fact]
    public void In_the_game_the_scripts_hear_of_it_once_before_it_means_another_login()
    {
        App.OnNetworkError();
        Step(2);
        Assert.Equal(["relogin"], mHeard);

        mHeard.Clear();
        App.isLoadComplete = true;
        App.OnKickOut(7);
        App.OnNetworkError();
        Assert.Equal(["lost 7", "circle False"], mHeard);
        Assert.True(App.isPauseLoop);
    }

    [Fact]
    public void A_reconnect_that_gets_nowhere_ends_in_another_login()
    {
        App.Reconnect();
        Step(3);
        Assert.Equal(["circle True", "reconnect"], mHeard);
        Assert.True(App.isPauseLoop);
        Step(2, 31);
        Step();
        Assert.Equal("relogin", mHeard[^1]);
        Assert.False(App.isReconnecting || App.isPauseLoop);
    }

    [Fact]
    public void Who_plays_alone_has_no_session_to_wait_for()
    {
        GlobalConstant.IS_NETWORK = false;
        App.Reconnect();
        Assert.False(App.isPauseLoop);
        Assert.Empty(GlobalContext.chainNodeMgr.activeNodes);
    }

    [Fact]
    public void After_another_login_an_error_isnt_taken_for_one_in_the_game()
    {
        App.isLoadComplete = true;
        App.Relogin(false);
        App.OnNetworkError();
        Step(2);
        Assert.DoesNotContain("lost -100", mHeard);
    }

    [Fact]
    public void A_connection_lost_before_the_first_scene_means_another_login_every_time()
    {
        for (int i = 0; i < 2; i++)
        {
            GlobalContext.Init(GlobalContext.ContextType.Update);
            GlobalContext.loginManager.isLogicLogined = true;
            new DoLoginFlowNode().Excute();
            App.OnNetworkError();
            Step(2);
        }
        Assert.Equal(["relogin", "relogin"], mHeard);
    }

    /// <summary>Such a change would never begin, and keep all later ones from that.</summary>
    [Fact]
    public void Nobody_goes_elsewhere_from_the_login_or_on_his_way_back_after_a_lost_connection()
    {
        ExpectErrors("request proto failure: tryScene");
        Assert.False(TryToGo());
        GlobalContext.loginManager.isLogicLogined = true;
        new DoLoginFlowNode().Excute();
        GlobalContext.flowManager.Stop();
        Assert.True(TryToGo());
        App.Reconnect();
        Assert.False(TryToGo());
        App.Relogin(false);
        Assert.False(TryToGo());

        static bool TryToGo()
        {
            GlobalContext.loginManager.playerInfo.mapId = 1001;
            GlobalContext.flowManager.ChangeScene(0, default, 0, 0);
            return GlobalContext.flowManager.isRunning;
        }
    }

    /// <summary>Notes that it has begun, and never ends.</summary>
    private sealed class Note(string name, List<string> heard) : PNode(name)
    {
        public override void Excute()
        {
            if (TryBeginWork())
                heard.Add(name);
        }
    }
}
