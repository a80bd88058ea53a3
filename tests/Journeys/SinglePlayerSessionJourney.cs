using Engine;

namespace Kestrun.Journeys;

/// <summary>How a single-player game begins, ends and begins again.</summary>
public sealed class SinglePlayerSessionJourney : GameJourney
{
    public SinglePlayerSessionJourney() => GlobalConstant.IS_NETWORK = false;

    /// <summary>A window can still send the request to enter the game while the scene already changes to the login.</summary>
    [Theory]
    [InlineData(GlobalConstant.SCENE_LOGIN)]
    [InlineData(GlobalConstant.SCENE_LEVEL_CREATE)]
    [InlineData("the game")]
    public void A_request_to_enter_the_game_during_a_logout_is_ignored(string start)
    {
        StartGame();
        for (int framesAfterLogout = 0; framesAfterLogout <= 24; framesAfterLogout += 3)
        {
            if (start != GlobalConstant.SCENE_LOGIN)
            {
                LogIn();
                WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
            }
            if (start == "the game")
            {
                EnterWithRole();
                WaitForAnyPlace();
            }

            KxLuaHelper.Relogin();
            Step(framesAfterLogout);
            EnterWithRole();

            Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN && !GlobalContext.chainNodeMgr.activeNodes.Any(),
                $"the login {framesAfterLogout} frames later");
        }
        LogInAndEnter();
    }

    [Fact]
    public void After_a_change_to_a_missing_place_the_next_game_begins_in_the_last_place()
    {
        const int MISSING_PLACE = 12;
        StartGame();
        LogInAndEnter();
        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);

        RequestPlaceChange(MISSING_PLACE);
        Step(5);
        QuitAndRestart();
        StartGame();
        LogInAndEnter();

        Assert.Equal(HOLLOW, CurrentPlace);
    }

    [Fact]
    public void The_network_setting_takes_effect_with_the_next_login()
    {
        const int NETWORK_SETTING = 1, ONLINE = 1;
        StartGame();
        LogInAndEnter();
        KxLuaWrapper.UpdateSetting(NETWORK_SETTING, ONLINE);

        // This session is still a single-player one, in which the hero can change the place without a server.
        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);

        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        LogInAndEnter();
        // The phase is only complete with a connection to the server.
        SessionPhases.AssertIn("in a place");
    }
}
