/*
 * Plays the login against the test's servers: creating a role and finding it again, losing the
 * servers before or after the login, running single steps, and restarting the start itself. Each
 * test triggers an action and then runs the game until a scene, flag or step shows the result.
 * Waits come before the checks because logins and scene changes take several frames.
 */
using Engine;
using Kestrun.Game;

namespace Kestrun.Journeys;

public sealed class LoginJourney : GameJourney
{
    [Fact]
    public void A_new_role_is_there_again_after_the_next_login()
    {
        StartGame();
        // There is no update, so the start downloads no bundles.
        Assert.DoesNotContain(Web.RequestedPaths, path => path.Contains("/Resources/"));
        SessionPhases.AssertIn("login window");
        LogIn(role: "Wren");
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        SessionPhases.AssertIn("role window");
        Assert.Empty(GlobalContext.loginManager.playerList);

        // The account has no roles, so this creates one.
        EnterWithRole();
        Until(() => GlobalContext.loginManager.isLogicLogined, "the new role");
        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        SessionPhases.AssertIn("login window");

        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        SessionPhases.AssertIn("role window");
        // Exactly one entry shows that the role was neither lost nor created twice.
        Assert.Equal("Wren", Assert.Single(GlobalContext.loginManager.playerList).name);
    }

    [Fact]
    public void A_login_without_a_server_fails_and_leaves_the_player_in_the_login_scene()
    {
        StartGame();
        // Null means that no result has arrived, so the wait below can tell a failed login from
        // one that is still running.
        bool? isSuccess = null;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnReconnectIsSuccess, (long _, bool result) => isSuccess = result);

        // The servers stop only after the game has reached its login, so the start succeeds and
        // just the login fails.
        StopGameServers();
        LogIn();
        Until(() => isSuccess is not null, "the end of the login");

        Assert.False(isSuccess);
        Assert.Equal(GlobalConstant.SCENE_LOGIN, Scenes.ActiveName);
        // No step of the login is still running.
        Assert.Empty(GlobalContext.chainNodeMgr.activeNodes);
    }

    [Fact]
    public void If_the_server_stops_while_the_player_chooses_a_role_the_login_scene_opens()
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        StopGameServers();
        // The client must have noticed the loss before it enters, or the test would not cover
        // entering without a connection.
        Until(() => !GlobalContext.networkManager.IsConnected(), "the end of the connection");

        EnterWithRole();
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        // The second login shows that the failed entry left nothing behind that blocks a new one.
        StartGameServers();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
    }

    /// <summary>No chain of steps contains these two.</summary>
    [Theory]
    [InlineData("LoadLua")]
    [InlineData("PreloadGame")]
    public void Scripts_can_run_single_steps(string step)
    {
        StartGame();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [step]);

        // No frame runs between the event and this check, so the event itself must start the step.
        // Without this check, the wait below would also pass for a step that never started.
        Assert.Contains(step, GlobalContext.chainNodeMgr.activeNodes);
        Until(() => !GlobalContext.chainNodeMgr.activeNodes.Contains(step), "the end of the step");
    }

    [Fact]
    public void A_new_login_during_the_start_of_the_game_begins_the_start_again_in_the_same_window()
    {
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.chainNodeMgr.OrNull()?.activeNodes.Contains("GetServerList") == true, "the server list");
        // This text is in the window that shows the progress. All windows have the same parent.
        Transform windows = SceneObject.Find("txt_tips")!.Transform.Parent!.Parent!;
        // Counted while the first progress window is open, so a second one would raise the number.
        int windowCount = windows.ChildCount;

        // This ends all steps of the first start, and then begins with the first step again.
        GlobalContext.appMgr.Relogin(bReset: false);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("GetServerList"), "the server list of the second start");

        Assert.Equal(windowCount, windows.ChildCount);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }
}
