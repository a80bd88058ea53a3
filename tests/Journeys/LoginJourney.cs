using Engine;
using Kestrun.Game;

namespace Kestrun.Journeys;

public sealed class LoginJourney : GameJourney
{
    [Fact]
    public void A_player_logs_in_makes_a_role_goes_back_and_finds_it_again()
    {
        StartGame();
        Assert.DoesNotContain(Web.RequestedPaths, path => path.Contains("/Resources/"));
        SessionPhases.AssertIn("login window");
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        SessionPhases.AssertIn("role window");
        Assert.Empty(GlobalContext.loginManager.playerList);

        KxLuaHelper.DoSchemeEnterGame();
        Until(() => GlobalContext.loginManager.isLogicLogined, "the new role");
        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        SessionPhases.AssertIn("login window");

        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        SessionPhases.AssertIn("role window");
        Assert.Equal("Wren", Assert.Single(GlobalContext.loginManager.playerList).name);
    }

    [Fact]
    public void A_server_that_isnt_there_leaves_the_player_at_the_login()
    {
        StartGame();
        bool? isSuccess = null;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnReconnectIsSuccess, (long _, bool result) => isSuccess = result);
        StopGameServers();
        LogIn();
        Until(() => isSuccess is not null, "the end of the login");
        Assert.False(isSuccess);
        Assert.Equal(GlobalConstant.SCENE_LOGIN, Scenes.ActiveName);
        Assert.Empty(GlobalContext.chainNodeMgr.activeNodes);
    }

    [Fact]
    public void A_server_that_dies_under_the_role_window_means_another_login()
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        StopGameServers();
        Until(() => !GlobalContext.networkManager.IsConnected(), "the cut");
        KxLuaHelper.DoSchemeEnterGame();
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        StartGameServers();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
    }

    [Theory]
    [InlineData("LoadLua")]
    [InlineData("PreloadGame")]
    public void Scripts_can_run_the_steps_that_no_chain_has(string step)
    {
        StartGame();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [step]);
        Assert.Contains(step, GlobalContext.chainNodeMgr.activeNodes);
        Until(() => !GlobalContext.chainNodeMgr.activeNodes.Contains(step), "the end of the step");
    }

    [Fact]
    public void Another_login_can_be_asked_for_while_the_game_still_starts()
    {
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.chainNodeMgr.OrNull()?.activeNodes.Contains("GetServerList") == true, "half of the way");
        Transform home = SceneObject.Find("txt_tips")!.Transform.Parent!.Parent!;
        int windows = home.ChildCount;
        GlobalContext.appMgr.Relogin(false);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("GetServerList"), "half of the way again");
        Assert.Equal(windows, home.ChildCount);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }
}
