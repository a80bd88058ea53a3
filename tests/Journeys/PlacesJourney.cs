using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>Changes from one place to another, and what can interrupt them.</summary>
public sealed class PlacesJourney : GameJourney
{
    /// <summary>What a hero wears in the hollow, and only there.</summary>
    private const int LANTERN = 9;
    /// <summary>Moments of a change of place.</summary>
    private const string START = "the start", END = "the end";
    private static readonly Vector3 mNewHeroPosition = new(-6, 0.54f, 17.5f);
    private static readonly Vector3 mShrine = new(-9, 0.6f, 19);

    /// <summary>The hero's position in the last reply to a login or a change of place.</summary>
    private static Vector3 StoredPosition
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
    public void After_two_changes_of_place_and_a_new_login_the_hero_is_at_its_last_position(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        EnterValley();
        AssertStoredPosition(mNewHeroPosition);
        Until(() => GlobalContext.sceneManager.GetHeroData() is { isDead: false }, "a living hero");

        // Heroes have a lantern only in the hollow.
        ChangePlace(HOLLOW);
        Until(() => IsWorn(LANTERN), "the lantern");
        ChangePlace(VALLEY, mShrine);
        AssertStoredPosition(mShrine);
        Assert.False(IsWorn(LANTERN));

        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.True(EventSystem.Current!.InputEnabled);
        LogInAndEnter();
        AssertStoredPosition(mShrine);
    }

    [Fact]
    public void After_a_lost_connection_the_game_continues_in_the_same_scene()
    {
        EnterValley();
        ChangePlace(HOLLOW, new Vector3(2, 0, 3));
        SceneObject map = SceneObject.Find("map")!;
        // The connection can break again after a reconnect.
        for (int i = 0; i < 2; i++)
        {
            GlobalContext.networkManager.DropConnection();
            KxLuaHelper.Reconnect();
            // The phases are the columns of the table in "docs/flow.md".
            SessionPhases.AssertIn("reconnecting");
            Until(() => !GlobalContext.chainNodeMgr.activeNodes.Any(), "the end of the reconnect");

            Assert.Equal(HOLLOW, CurrentPlace);
            // The scene was not loaded again.
            Assert.True(map != null && EventSystem.Current!.InputEnabled);
            SessionPhases.AssertIn("in a place");
        }
    }

    /// <summary>The phases are the columns of the table in "docs/flow.md".</summary>
    [Fact]
    public void Each_phase_from_a_change_of_place_to_the_return_after_a_lost_connection_is_as_documented()
    {
        EnterValley();

        RequestPlaceChange(HOLLOW);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("PreloadScene"), "the next place to load");
        SessionPhases.AssertIn("changing the place");

        WaitForPlace(HOLLOW);
        SessionPhases.AssertIn("in a place");

        LoseConnectionAndReturn(whileAsked: () => SessionPhases.AssertIn("connection lost"));
        SessionPhases.AssertIn("in a place");
    }

    /// <summary>An update can remove the place where the player was last.</summary>
    [Fact]
    public void A_missing_place_is_reported_and_the_next_try_enters_the_valley()
    {
        const int MISSING_PLACE = 4999;
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        Prefs.Set(Setting.SCENE_ID, MISSING_PLACE);
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        long errorCode = 0;
        GlobalContext.eventDispatcher.Register(KxEventType.OnErrorCode, (long code) => errorCode = code);

        EnterWithRole();
        Until(() => errorCode != 0, "the error");
        Assert.Equal(MessageCode.COMMON_SCENE_NOT_EXISTED, errorCode);
        Assert.False(GlobalContext.flowManager.isRunning);

        EnterWithRole();
        WaitForPlace(VALLEY);
    }

    [Fact]
    public void Repeated_requests_to_enter_the_game_still_lead_into_the_valley()
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        EnterWithRole();

        Until(() =>
        {
            if (GlobalContext.chainNodeMgr.activeNodes.Any() || GlobalContext.flowManager.isRunning)
                EnterWithRole();
            return GlobalContext.sceneManager.OrNull()?.GetHeroData() is not null && !GlobalContext.flowManager.isRunning;
        }, "the valley");

        Until(() => FindNearby<MonsterData>().Any(), "its monsters");
    }

    [Fact]
    public void A_new_login_from_within_a_place_leads_to_the_role_window_and_back_into_the_place()
    {
        EnterValley();
        // Heroes wear a lantern in the hollow. So they get it again when they return there.
        ChangePlace(HOLLOW);
        Until(() => IsWorn(LANTERN), "the lantern");

        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        Until(() => IsShown("roles"), "the role window");
        Step(60);
        Assert.False(IsShown("valley"));
        SessionPhases.AssertIn("role window");
        Assert.Single(GlobalContext.loginManager.playerList);

        EnterWithRole();
        WaitForPlace(HOLLOW);
        Until(() => IsWorn(LANTERN) && IsShown("valley"), "the lantern again");
        ChangePlace(VALLEY);
        Until(() => FindNearby<MonsterData>().Any(), "the valley's monsters");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_new_login_during_a_change_of_place_or_a_reconnect_doesnt_stop_it(bool isReconnect)
    {
        EnterValley();
        if (isReconnect)
        {
            GlobalContext.networkManager.DropConnection();
            KxLuaHelper.Reconnect();
            Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("ConnectLoginServer"), "the middle of the reconnect");
        }
        else
        {
            RequestPlaceChange(HOLLOW);
            Until(() => GlobalContext.flowManager.isRunning, "the change of the place");
        }

        LogIn();

        WaitForPlace(isReconnect ? VALLEY : HOLLOW);
        Step(60);
        Assert.Equal(isReconnect ? "valley" : "hollow", Scenes.ActiveName);
        // The window of the open game has this name in all places.
        Assert.True(IsShown("valley"));
    }

    /// <param name="moment">When the connection breaks: at the start, at the end, or at a step of the change.</param>
    /// <param name="isFirstPlace">True on the way into the game, false on the way to another place.</param>
    [Theory]
    [InlineData(START, true)]
    [InlineData("PreloadGameLevelAB", true)]
    [InlineData("PreloadScene", true)]
    [InlineData(END, true)]
    [InlineData(START, false)]
    [InlineData("PreloadGameLevelAB", false)]
    [InlineData("PreloadScene", false)]
    [InlineData(END, false)]
    public void If_the_connection_breaks_during_a_change_of_place_the_player_can_go_on(string moment, bool isFirstPlace)
    {
        StartGame();
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        EnterWithRole();
        if (!isFirstPlace)
        {
            WaitForPlace(VALLEY);
            RequestPlaceChange(HOLLOW);
        }
        int target = isFirstPlace ? VALLEY : HOLLOW;
        Until(HasMomentCome, moment);

        LoseConnectionAndReturn();

        // The player can go to another place. This call fails if the hero doesn't arrive there.
        ChangePlace(CurrentPlace == VALLEY ? HOLLOW : VALLEY);

        bool HasMomentCome()
        {
            bool isChanging = GlobalContext.flowManager.isRunning;
            if (moment == START)
                return isChanging;
            // All steps have ended, but the hero hasn't arrived yet.
            if (moment == END)
                return isChanging && !GlobalContext.chainNodeMgr.activeNodes.Any() &&
                    GlobalContext.sceneManager.GetSceneData().levelId == target;
            return GlobalContext.chainNodeMgr.activeNodes.Contains(moment);
        }
    }

    private static bool IsWorn(int item) => GlobalContext.sceneManager.GetHeroData()!.coreData.magicalList?.Contains(item) == true;

    private static void AssertStoredPosition(Vector3 expected) =>
        Assert.InRange(Vector3.Distance(expected, StoredPosition), 0, 0.01f);

    private void EnterValley()
    {
        StartGame();
        LogInAndEnter();
    }

    /// <param name="position">The hero's position there. By default the usual one.</param>
    private void ChangePlace(int place, Vector3 position = default)
    {
        bool hasPosition = position != default;
        KxLuaHelper.DoSchemeChangeScene(place, position.X, position.Y, position.Z, hasPosition ? 1 : 0);
        WaitForPlace(place);
    }
}
