using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>What could shut a player out, and how he gets in all the same.</summary>
public sealed class SessionJourney : GameJourney
{
    [Fact]
    public void Who_plays_his_hero_elsewhere_hears_so_here_and_isnt_led_back()
    {
        StartGame();
        LogInAndEnter();
        using Tests.Net.Bot other = ConnectBot("journey");
        other.Request("loginPlayer", ("playerId", GlobalContext.loginManager.playerInfo.playerId));
        Until(() => SceneObject.Find("Windows/question/panel/text") != null, "the question");
        Assert.Equal("Your hero is being played in another window now.", TextOf("question/panel/text"));
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
        Assert.Equal("", TextOf("login/panel/problem"));
        // Nobody has thrown the other one out.
        other.Request("tryScene", ("sceneId", VALLEY), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("dungeonId", 0L));
    }

    [Fact]
    public void Odo_knows_what_a_hero_has_done_on_whatever_machine_she_plays()
    {
        const int SPEAR = 2, PONY = 4;
        Server.Role role = null!;
        StartGame();
        Enter();
        ChangeServerWorld(world =>
        {
            Server.Hero hero = world.PlayerHeroes.Single();
            hero.Wear(PONY);
            hero.Wear(SPEAR);
            role = hero.Role;
        });
        Until(() => Holds("quest.hasNews()"), "something to tell");
        HeroControl.RunScript("require('play.quest').finish()");
        Assert.False(Holds("quest.hasNews()"));
        Until(() => role.Deeds.SequenceEqual(["told"]), "the server's memory");

        // Once the machine kept that. It control over what the server doesn't know.
        Prefs.Set("deed_rode_journey_Wren", 1);
        ComeAgain();
        Until(() => role.Deeds.SequenceEqual(["told", "rode"]) && !Prefs.Has("deed_rode_journey_Wren"), "what the machine knew");

        // Another one knows nothing, and asks her at no moment for what she has done.
        Prefs.RemoveAll();
        ComeAgain();
        Until(() => Holds("quest.isOver() and riding.hasRidden()"), "what she has done");
        Assert.False(Holds("wasAsked"));

        void Enter()
        {
            HeroControl.RunScript("""
                local entities, quest, routines = require("entities"), require("play.quest"), require("routines")
                wasAsked = false
                routines.start(function()
                    while true do
                        wasAsked = wasAsked or entities.getHero() ~= nil and quest.hasNews()
                        routines.wait()
                    end
                end)
                """);
            LogInAndEnter();
            Until(() => IsShown("valley") && HeroControl.Hero is { isActive: true }, "the hero");
        }

        void ComeAgain()
        {
            KxLuaHelper.Relogin();
            WaitForScene(GlobalConstant.SCENE_LOADING);
            WaitForScene(GlobalConstant.SCENE_LOGIN);
            Enter();
        }

        static bool Holds(string fact)
        {
            HeroControl.RunScript($"local quest, riding = require('play.quest'), require('play.riding') holds = {fact}");
            using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            return (bool)globals["holds"]!;
        }
    }

    /// <summary>A name that is somebody else's is only taken.</summary>
    [Fact]
    public void Who_makes_a_hero_in_two_windows_at_once_finds_him_in_both()
    {
        StartGame();
        // The login window knows it the next time.
        Prefs.Set("last_account", "journey");
        LogIn();
        Until(() => IsShown("create"), "the way to a new hero");
        foreach ((string account, string name) in ((string, string)[])[("anna", "Mira"), ("journey", "Wren")])
        {
            using Tests.Net.Bot elsewhere = ConnectBot(account);
            elsewhere.Request("createPlayer", ("name", name), ("prof", 1), ("serverId", int.Parse(KxLuaHelper.GetConnectParam().serverId)));
            SceneObject.Find("Windows/create/panel/name")!.GetComponent<InputField>()!.Value = name;
            Press(Key.Enter);
            Until(() => account == "anna" ? TextOf("create/panel/problem") != "" : IsShown("roles"), "an answer");
            Step(30);
            Assert.Equal(account == "anna", IsShown("create"));
        }
        Assert.Equal("Wren", TextOf("roles/panel/roles/view/rows/row/name"));
    }

    [Fact]
    public void Who_is_put_out_while_a_place_loads_hears_why()
    {
        StartGame();
        LogInAndEnter();
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Any(), "the way");
        // Her coming is told him, too, and must not keep the rest from him.
        using Tests.Net.Bot friend = AddPlayer("Anna", VALLEY);
        using Tests.Net.Bot other = ConnectBot("journey");
        other.Request("loginPlayer", ("playerId", GlobalContext.loginManager.playerInfo.playerId));
        Assert.True(SpinWait.SpinUntil(GlobalContext.networkManager.HasFailed, 20_000));
        Until(() => SceneObject.Find("Windows/question/panel/text") != null, "the question");
        Assert.Equal("Your hero is being played in another window now.", TextOf("question/panel/text"));
    }

    [Fact]
    public void Wrong_entries_in_the_server_list_are_left_out_and_those_that_open_again_are_seen()
    {
        ExpectErrors("is left out");
        string open = Web.ServerList;
        Web.ServerList = """[{ "id": "1" }, 3, "x", """ + open.Replace("smooth", "closed").Replace("busy", "closed").Trim()[1..];
        StartGame();
        Until(() => SceneObject.Find("Windows/notice") != null, "the news");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Windows/notice") == null, "the login window");
        Assert.Equal("Larchwood", TextOf("login/panel/server/label"));

        Web.ServerList = open;
        Press(Key.Down);
        Until(() => SceneObject.Find("Windows/servers") != null, "the list");
        Assert.Equal("Closed", TextOf("servers/panel/servers/view/rows/row/stateName"));
        Until(() => TextOf("servers/panel/servers/view/rows/row/stateName") == "Open", "its news");
        Press(Key.Enter);
        Assert.Equal("Larchwood", TextOf("login/panel/server/label"));
    }

    [Theory]
    [InlineData("onOpened = function() error('broken') end")]
    [InlineData("template = 'UI/Windows/none.prefab'")]
    public void A_first_window_that_cant_open_is_said_and_can_be_tried_again(string damage)
    {
        ExpectErrors("broken", "none.prefab", "the first window can't open");
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.luaManager.OrNull()?.IsComplete == true, "the scripts");
        HeroControl.RunScript("require('ui.login')." + damage);
        Assert.Contains("can't open", WaitForQuestion());
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
    }

    [Theory]
    [InlineData("create")]
    [InlineData("hud")]
    public void Nobody_stays_in_a_scene_whose_window_cant_open(string window)
    {
        ExpectErrors("broken", "the first window can't open");
        StartGame();
        HeroControl.RunScript($"require('ui.{window}').onOpened = function() error('broken') end");
        LogIn();
        if (window == "hud")
        {
            WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
            KxLuaHelper.DoSchemeEnterGame();
        }
        Assert.Contains("can't open", WaitForQuestion());
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
    }

    [Fact]
    public void An_error_beside_the_first_window_doesnt_take_it_away()
    {
        ExpectErrors("broken");
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.luaManager.OrNull()?.IsComplete == true, "the scripts");
        HeroControl.RunScript("""
            local events = require('events')
            events.listen(events.LOGIN_WINDOW, function() error('broken') end)
            """);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
        Step(30);
        Assert.NotEmpty(Errors);
        Assert.True(IsShown("login") && SceneObject.Find("msgText") == null);
    }

    [Fact]
    public void Who_was_on_his_way_when_the_connection_broke_stands_still_afterwards()
    {
        StartGame();
        LogInAndEnter();
        Until(() => HeroControl.IsGameVisible && HeroControl.State == State.STAND, "the hero");
        HeroControl.Click(new Vector3(-20.6f, 0.5f, -3.1f));
        Until(() => HeroControl.State == State.RUN, "his first step");
        LoseConnectionAndReturn();
        Until(() => HeroControl.IsGameVisible && GlobalContext.sceneManager.GetHeroData() is not null && HeroControl.Hero.isActive,
            "the hero again");
        for (int frame = 0; frame < 60; frame++)
        {
            Step();
            Assert.Equal(State.STAND, HeroControl.State);
        }
    }

    [Fact]
    public void A_version_that_has_gone_from_the_server_holds_nobody()
    {
        ExpectErrors("Checking the MD5", "can't be downloaded", "can't be fetched");
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "resource_version": 99 }""";
        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("list of changes", WaitForQuestion());
        Web.VersionInfoOverride = null;
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    [Fact]
    public void Preferences_that_cant_be_read_are_said_with_where_they_lie_now()
    {
        ExpectErrors("can't be read", "can't read");
        Directory.CreateDirectory(App.PersistentPath);
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        File.WriteAllText(file, """{ "heroes_alone": "[{""");
        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains(file + ".broken", WaitForQuestion());
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    private static string TextOf(string part) => SceneObject.Find("Windows/" + part)!.GetComponent<Text>()!.Value;
}
