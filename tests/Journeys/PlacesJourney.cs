using System.Numerics;
using Engine;

namespace Kestrun.Journeys;

/// <summary>From the heroes into the valley, on to other places, and back.</summary>
public sealed class PlacesJourney : GameJourney
{
    private const int VALLEY = 1001;
    private const int HOLLOW = 5001;

    private static int Place => GlobalContext.sceneManager.OrNull()?.GetSceneData().levelId ?? 0;

    private static Vector3 Hero
    {
        get
        {
            PlayerInfo player = GlobalContext.loginManager.playerInfo;
            return new Vector3(player.mapX, player.mapY, player.mapZ);
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_hero_comes_into_the_valley_goes_elsewhere_and_comes_back(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        EnterValley();
        Assert.Equal(new Vector3(3, -1.3f, 20), Hero);
        Go(HOLLOW);
        Go(VALLEY, new Vector3(2, 0, 3));
        Assert.Equal(new Vector3(2, 0, 3), Hero);

        KxLuaHelper.Relogin();
        UntilScene(GlobalConstant.SCENE_LOADING);
        UntilScene(GlobalConstant.SCENE_LOGIN);
        Assert.True(EventSystem.Current!.InputEnabled);
        EnterFromLogin();
        if (isOnline)
            Assert.Equal(new Vector3(2, 0, 3), Hero);
    }

    [Fact]
    public void A_lost_hero_is_taken_back_into_his_scene()
    {
        EnterValley();
        Go(HOLLOW, new Vector3(2, 0, 3));
        SceneObject land = SceneObject.Find("map")!;
        for (int i = 0; i < 2; i++)
        {
            GlobalContext.networkManager.GiveUp();
            KxLuaHelper.Reconnect();
            Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any(), "the end of the reconnect");
            Assert.Equal(HOLLOW, Place);
            Assert.True(land != null && GlobalContext.networkManager.IsConnected() && EventSystem.Current!.InputEnabled);
        }
        Go(VALLEY);
    }

    private void EnterValley()
    {
        Start();
        EnterFromLogin();
    }

    private void EnterFromLogin()
    {
        LogIn();
        UntilScene(GlobalConstant.SCENE_LEVEL_CREATE);
        KxLuaHelper.DoSchemeEnterGame();
        UntilThere(VALLEY);
    }

    private void Go(int place, Vector3 where = default)
    {
        KxLuaHelper.DoSchemeChangeScene(place, where.X, where.Y, where.Z, where == default ? 0 : 1);
        UntilThere(place);
    }

    private void UntilThere(int place) => Until(
        () => Place == place && !GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any(),
        $"the place {place}");
}
