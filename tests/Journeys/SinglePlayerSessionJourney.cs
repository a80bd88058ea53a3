using Engine;

namespace Kestrun.Journeys;

/// <summary>How a player who plays alone comes into the game, and back.</summary>
public sealed class SinglePlayerSessionJourney : GameJourney
{
    public SinglePlayerSessionJourney() => GlobalConstant.IS_NETWORK = false;

    /// <summary>As by a window that still stands while the scene changes.</summary>
    [Theory]
    [InlineData(GlobalConstant.SCENE_LOGIN)]
    [InlineData(GlobalConstant.SCENE_LEVEL_CREATE)]
    [InlineData("the game")]
    public void Who_asks_for_the_game_on_his_way_out_of_it_finds_the_login(string place)
    {
        StartGame();
        for (int frames = 0; frames <= 24; frames += 3)
        {
            if (place != GlobalConstant.SCENE_LOGIN)
            {
                LogIn();
                WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
            }
            if (place == "the game")
            {
                KxLuaHelper.DoSchemeEnterGame();
                WaitForPlace(null);
            }
            KxLuaHelper.Relogin();
            Step(frames);
            KxLuaHelper.DoSchemeEnterGame();
            Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN && !GlobalContext.chainNodeMgr.activeNodes.Any(),
                $"the login {frames} frames later");
        }
        LogInAndEnter();
    }

    [Fact]
    public void Who_asks_for_a_place_that_there_isnt_begins_the_next_time_where_he_was()
    {
        const int NOWHERE = 12;
        StartGame();
        LogInAndEnter();
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        KxLuaHelper.DoSchemeChangeScene(NOWHERE, 0, 0, 0, 0);
        Step(5);
        QuitAndRestart();
        StartGame();
        LogInAndEnter();
        Assert.Equal(HOLLOW, CurrentPlace);
    }

    [Fact]
    public void Who_switches_the_network_on_has_it_from_the_next_login_on()
    {
        const int NETWORK = 1;
        StartGame();
        LogInAndEnter();
        KxLuaWrapper.UpdateSetting(NETWORK, 1);
        // What has begun alone goes on so.
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        LogInAndEnter();
        SessionPhases.AssertIn("in a place");
    }
}
