using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <summary>What can end a session or keep a player out of the game, and how it goes on.</summary>
public sealed class SessionJourney : GameJourney
{
    private const string PLAYED_ELSEWHERE = "Your hero is being played in another window now.";

    [Fact]
    public void When_the_same_hero_logs_in_elsewhere_the_player_reads_so_and_gets_to_the_login()
    {
        StartGame();
        LogInAndEnter();
        WaitForHero();
        // The scripts keep looking for something that the hero can use. Now it's the trader.
        Until(() => HeroControl.CheckScript("require('play.prompt').getAction() == 'talk'"), "the trader near the hero");
        using Tests.Net.Bot other = ConnectBot("journey");
        other.Request("loginPlayer", ("playerId", GlobalContext.loginManager.playerInfo.playerId));
        Until(() => SceneObject.Find("Windows/question/panel/text") != null, "the question");
        Assert.Equal(PLAYED_ELSEWHERE, GetText("question/panel/text"));

        // The player reads the question, and confirms it. The scripts still run until the end of that frame. If they still looked for
        // something to use then, an error would be logged, because the client has no data any more.
        Step(10);
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
        Assert.Equal("", GetText("login/panel/problem"));

        // The client didn't log in again by itself. That would have ended the other session, and this request would fail.
        other.Request("tryScene", ("sceneId", VALLEY), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("dungeonId", 0L));
    }

    /// <summary>
    /// The server stores which parts of the story a hero has done. Earlier versions stored that on the player's machine.
    /// </summary>
    [Fact]
    public void The_progress_of_the_story_belongs_to_the_hero_and_not_to_the_machine()
    {
        const int SPEAR = 2, PONY = 4;
        const string OLD_PREFERENCE = "deed_rode_journey_Wren";
        Server.Role role = null!;
        StartGame();
        EnterGame();
        ChangeServerWorld(world =>
        {
            Server.Hero hero = world.PlayerHeroes.Single();
            hero.Wear(PONY);
            hero.Wear(SPEAR);
            role = hero.Role;
        });
        Until(() => CheckProgress("quest.hasNews()"), "something to tell the trader");
        HeroControl.RunScript("require('play.quest').finish()");
        Assert.False(CheckProgress("quest.hasNews()"));
        Until(() => role.Deeds.SequenceEqual(["told"]), "the progress on the server");

        // An earlier version has stored progress on this machine. The client sends it to the server.
        Prefs.Set(OLD_PREFERENCE, 1);
        LogInAgain();
        Until(() => role.Deeds.SequenceEqual(["told", "rode"]) && !Prefs.Has(OLD_PREFERENCE), "the progress from the machine");

        // Another machine has no preferences. It must not suggest again what the hero has done, not even for a moment.
        Prefs.RemoveAll();
        LogInAgain();
        Until(() => CheckProgress("quest.isOver() and riding.hasRidden()"), "the progress from the server");
        Assert.False(CheckProgress("wasSuggested"));

        void EnterGame()
        {
            HeroControl.RunScript("""
                local entities, quest, routines = require("entities"), require("play.quest"), require("routines")
                wasSuggested = false
                routines.start(function()
                    while true do
                        wasSuggested = wasSuggested or entities.getHero() ~= nil and quest.hasNews()
                        routines.wait()
                    end
                end)
                """);
            LogInAndEnter();
            Until(() => IsShown("valley") && HeroControl.Hero is { isActive: true }, "the hero");
        }

        void LogInAgain()
        {
            KxLuaHelper.Relogin();
            WaitForScene(GlobalConstant.SCENE_LOADING);
            WaitForScene(GlobalConstant.SCENE_LOGIN);
            EnterGame();
        }

        static bool CheckProgress(string condition)
        {
            HeroControl.RunScript($"local quest, riding = require('play.quest'), require('play.riding') isFulfilled = {condition}");
            using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            return (bool)globals["isFulfilled"]!;
        }
    }

    [Fact]
    public void A_hero_that_another_window_of_the_same_account_has_created_appears_in_this_window()
    {
        StartGame();
        // The login window suggests this account.
        Prefs.Set("last_account", "journey");
        LogIn();
        Until(() => IsShown("create"), "the window for a new hero");

        // Another account has taken this name, so the player has to choose another one.
        using (CreateElsewhereAndHere("anna", "Mira"))
        {
            Until(() => GetText("create/panel/problem") != "", "the problem");
            Step(30);
            Assert.True(IsShown("create"));
        }

        // The player's own account has it, so the hero exists already.
        using (CreateElsewhereAndHere("journey", "Wren"))
        {
            Until(() => IsShown("roles"), "the role window");
            Step(30);
            Assert.False(IsShown("create"));
        }
        Assert.Equal("Wren", GetText("roles/panel/roles/view/rows/row/name"));

        Tests.Net.Bot CreateElsewhereAndHere(string account, string name)
        {
            Tests.Net.Bot elsewhere = ConnectBot(account);
            int serverId = int.Parse(KxLuaHelper.GetConnectParam().serverId);
            elsewhere.Request("createPlayer", ("name", name), ("prof", 1), ("serverId", serverId));
            SceneObject.Find("Windows/create/panel/name")!.GetComponent<InputField>()!.Value = name;
            Press(Key.Enter);
            return elsewhere;
        }
    }

    [Fact]
    public void A_player_whose_session_ends_while_a_place_loads_reads_why()
    {
        StartGame();
        LogInAndEnter();
        RequestPlaceChange(HOLLOW);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Any(), "the change of the place");
        // The client receives an event about Anna, and then the one about the end of the session. The first one must not
        // block the second one.
        using Tests.Net.Bot friend = AddPlayer("Anna", VALLEY);
        // The server ends the session because the same hero logs in from another connection.
        using Tests.Net.Bot other = ConnectBot("journey");
        other.Request("loginPlayer", ("playerId", GlobalContext.loginManager.playerInfo.playerId));
        Assert.True(SpinWait.SpinUntil(GlobalContext.networkManager.HasConnectionFailed, 20_000));

        Until(() => SceneObject.Find("Windows/question/panel/text") != null, "the question");
        Assert.Equal(PLAYED_ELSEWHERE, GetText("question/panel/text"));
    }

    /// <summary>
    /// At first, all servers are closed, and three entries of the list aren't servers. Then the first server, Larchwood, opens.
    /// </summary>
    [Fact]
    public void The_server_list_leaves_out_invalid_entries_and_shows_when_a_server_opens()
    {
        ExpectErrors("is left out");
        string openServers = Web.ServerList;
        string closedServers = openServers.Replace("smooth", "closed").Replace("busy", "closed");
        string withoutBracket = closedServers.Trim()[1..];
        Web.ServerList = """[{ "id": "1" }, 3, "x", """ + withoutBracket;
        StartGame();
        Until(() => SceneObject.Find("Windows/notice") != null, "the news");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Windows/notice") == null, "the login window");
        Assert.Equal("Larchwood", GetText("login/panel/server/label"));

        Web.ServerList = openServers;
        Press(Key.Down);
        Until(() => SceneObject.Find("Windows/servers") != null, "the list");
        Assert.Equal("Closed", GetText("servers/panel/servers/view/rows/row/stateName"));
        Until(() => GetText("servers/panel/servers/view/rows/row/stateName") == "Open", "the new state");
        Press(Key.Enter);
        Assert.Equal("Larchwood", GetText("login/panel/server/label"));
    }

    [Theory]
    [InlineData("onOpened = function() error('broken') end")]
    [InlineData("template = 'UI/Windows/none.prefab'")]
    public void If_the_login_window_doesnt_open_the_player_reads_so_and_can_try_again(string damage)
    {
        ExpectErrors("broken", "none.prefab", "the first window can't open");
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.luaManager.OrNull()?.IsComplete == true, "the scripts");
        HeroControl.RunScript("require('ui.login')." + damage);

        AssertErrorIsShownAndLeadsToLogin();
    }

    [Theory]
    [InlineData("create")]
    [InlineData("hud")]
    public void If_the_main_window_of_a_scene_doesnt_open_the_player_gets_back_to_the_login(string window)
    {
        ExpectErrors("broken", "the first window can't open");
        StartGame();
        HeroControl.RunScript($"require('ui.{window}').onOpened = function() error('broken') end");
        LogIn();
        // The window "hud" belongs to places, so enter one.
        if (window == "hud")
        {
            WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
            EnterWithRole();
        }

        AssertErrorIsShownAndLeadsToLogin();
    }

    private void AssertErrorIsShownAndLeadsToLogin()
    {
        Assert.Contains("can't open", WaitForQuestion());
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
    }

    [Fact]
    public void An_error_in_another_script_doesnt_close_the_login_window()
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
        Assert.True(IsShown("login"));
        Assert.Null(HeroControl.ClientQuestion);
    }

    [Fact]
    public void A_walking_hero_stands_still_after_a_lost_connection()
    {
        StartGame();
        LogInAndEnter();
        Until(() => HeroControl.IsGameVisible && HeroControl.State == State.STAND, "the hero");
        var farTarget = new Vector3(-20.6f, 0.5f, -3.1f);
        HeroControl.Click(farTarget);
        Until(() => HeroControl.State == State.RUN, "the walk");

        LoseConnectionAndReturn();

        Until(() => HeroControl.IsGameVisible && GlobalContext.sceneManager.GetHeroData() is not null && HeroControl.Hero.isActive,
            "the hero after the reconnect");
        for (int frame = 0; frame < 60; frame++)
        {
            Step();
            Assert.Equal(State.STAND, HeroControl.State);
        }
    }

    [Fact]
    public void If_the_newest_version_is_missing_on_the_server_the_player_reads_so_and_can_try_again()
    {
        ExpectErrors("Checking the MD5", "can't be downloaded", "can't be fetched");
        // Each version has a list of the changed files. The game downloads it first, and version 99 has none.
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "resource_version": 99 }""";
        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("list of changes", WaitForQuestion());

        Web.VersionInfoOverride = null;
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    [Fact]
    public void The_player_reads_where_preferences_are_that_the_game_cant_read()
    {
        ExpectErrors("can't be read", "can't read");
        Directory.CreateDirectory(App.PersistentPath);
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        File.WriteAllText(file, """{ "heroes_alone": "[{""");

        Assert.True(Desktop.FirstScene.Open());

        // The game has renamed the file, so that it can write a new one.
        Assert.Contains(file + ".broken", WaitForQuestion());
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    /// <summary>Returns what a text in a window says.</summary>
    private static string GetText(string path) => SceneObject.Find("Windows/" + path)!.GetComponent<Text>()!.Value;
}
