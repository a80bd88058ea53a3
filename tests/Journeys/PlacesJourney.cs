using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>From the heroes into the valley, on to other places, and back.</summary>
public sealed class PlacesJourney : GameJourney
{
    /// <summary>Which he wears in the hollow, and only there.</summary>
    private const int LANTERN = 9;

    private static readonly Vector3 mShrine = new(-9, 0.6f, 19);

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
        AssertAt(new Vector3(-6, 0.54f, 17.5f));
        Until(() => GlobalContext.sceneManager.GetHeroData() is { isDead: false }, "a living hero");
        Go(HOLLOW);
        Until(() => IsWorn(LANTERN), "his lantern");
        Go(VALLEY, mShrine);
        AssertAt(mShrine);
        Assert.False(IsWorn(LANTERN));

        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.True(EventSystem.Current!.InputEnabled);
        LogInAndEnter();
        AssertAt(mShrine);
    }

    [Fact]
    public void A_lost_hero_is_taken_back_into_his_scene()
    {
        EnterValley();
        Go(HOLLOW, new Vector3(2, 0, 3));
        SceneObject land = SceneObject.Find("map")!;
        for (int i = 0; i < 2; i++)
        {
            GlobalContext.networkManager.DropConnection();
            KxLuaHelper.Reconnect();
            SessionPhases.AssertIn("taking it up again");
            Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any(), "the end of the reconnect");
            Assert.Equal(HOLLOW, CurrentPlace);
            Assert.True(land != null && EventSystem.Current!.InputEnabled);
            SessionPhases.AssertIn("in a place");
        }
        KxLuaHelper.DoSchemeChangeScene(VALLEY, 0, 0, 0, 0);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("PreloadScene"), "half of the way");
        SessionPhases.AssertIn("on the way to another");
        WaitForPlace(VALLEY);
        LoseConnectionAndReturn(() => SessionPhases.AssertIn("connection lost"));
        SessionPhases.AssertIn("in a place");
    }

    /// <summary>An update may have taken the last one away.</summary>
    [Fact]
    public void A_place_that_there_isnt_is_said_and_the_next_try_begins_elsewhere()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        Prefs.Set(Setting.SCENE_ID, 4999);
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        long problem = 0;
        GlobalContext.eventDispatcher.Register(KxEventType.OnErrorCode, (long code) => problem = code);
        KxLuaHelper.DoSchemeEnterGame();
        Until(() => problem != 0, "the problem");
        Assert.Equal(MessageCode.COMMON_SCENE_NOT_EXISTED, problem);
        Assert.False(GlobalContext.flowManager.isRunning);
        KxLuaHelper.DoSchemeEnterGame();
        WaitForPlace(VALLEY);
    }

    [Fact]
    public void Who_wants_to_enter_again_and_again_on_his_way_comes_in_and_sees_the_others()
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        KxLuaHelper.DoSchemeEnterGame();
        Until(() =>
        {
            if (GlobalContext.chainNodeMgr.activeNodes.Any() || GlobalContext.flowManager.isRunning)
                KxLuaHelper.DoSchemeEnterGame();
            return GlobalContext.sceneManager.OrNull()?.GetHeroData() is not null && !GlobalContext.flowManager.isRunning;
        }, "the valley");
        Until(() => FindNearby<MonsterData>().Any(), "its beasts");
    }

    [Fact]
    public void Another_login_from_the_middle_of_a_place_leads_to_the_heroes_and_back_into_it()
    {
        EnterValley();
        Go(HOLLOW);
        Until(() => IsWorn(LANTERN), "his lantern");
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        Until(() => IsShown("roles"), "the heroes");
        Step(60);
        Assert.False(IsShown("valley"));
        SessionPhases.AssertIn("role window");
        Assert.Single(GlobalContext.loginManager.playerList);
        KxLuaHelper.DoSchemeEnterGame();
        WaitForPlace(HOLLOW);
        Until(() => IsWorn(LANTERN) && IsShown("valley"), "his lantern again");
        Go(VALLEY);
        Until(() => FindNearby<MonsterData>().Any(), "its beasts");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_asks_for_another_login_on_his_way_arrives_all_the_same(bool isLost)
    {
        EnterValley();
        if (isLost)
        {
            GlobalContext.networkManager.DropConnection();
            KxLuaHelper.Reconnect();
            Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("ConnectLoginServer"), "half of the way back");
        }
        else
        {
            KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
            Until(() => GlobalContext.flowManager.isRunning, "the way");
        }
        LogIn();
        WaitForPlace(isLost ? VALLEY : HOLLOW);
        Step(60);
        Assert.Equal(isLost ? "valley" : "hollow", Scenes.ActiveName);
        Assert.True(IsShown("valley"));
    }

    /// <summary>Wherever the connection breaks, the player ends in a place or at the login, and can go on.</summary>
    [Theory]
    [InlineData("asking", true)]
    [InlineData("PreloadGameLevelAB", true)]
    [InlineData("PreloadScene", true)]
    [InlineData("arriving", true)]
    [InlineData("asking", false)]
    [InlineData("PreloadGameLevelAB", false)]
    [InlineData("PreloadScene", false)]
    [InlineData("arriving", false)]
    public void A_connection_cut_on_the_way_leaves_nobody_nowhere(string when, bool isFirst)
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        KxLuaHelper.DoSchemeEnterGame();
        if (!isFirst)
        {
            WaitForPlace(VALLEY);
            KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        }
        Until(() => when switch
        {
            "asking" => GlobalContext.flowManager.isRunning,
            "arriving" => GlobalContext.flowManager.isRunning && !GlobalContext.chainNodeMgr.activeNodes.Any() &&
                GlobalContext.sceneManager.GetSceneData().levelId == (isFirst ? VALLEY : HOLLOW),
            _ => GlobalContext.chainNodeMgr.activeNodes.Contains(when),
        }, when);
        LoseConnectionAndReturn();
        Go(CurrentPlace == VALLEY ? HOLLOW : VALLEY);
    }

    private static bool IsWorn(int item) => GlobalContext.sceneManager.GetHeroData()!.coreData.magicalList?.Contains(item) == true;
    private static void AssertAt(Vector3 place) => Assert.InRange(Vector3.Distance(place, Hero), 0, 0.01f);

    private void EnterValley()
    {
        StartGame();
        LogInAndEnter();
    }

    private void Go(int place, Vector3 where = default)
    {
        KxLuaHelper.DoSchemeChangeScene(place, where.X, where.Y, where.Z, where == default ? 0 : 1);
        WaitForPlace(place);
    }
}
