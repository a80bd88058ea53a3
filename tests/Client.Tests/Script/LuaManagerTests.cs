using System.Runtime.CompilerServices;
using Engine;
using Kestrun.Game;
using Lua;

namespace Kestrun.Tests.Script;

public sealed class LuaManagerTests : ScriptHostTest
{
    [Theory]
    [InlineData("/Main.lua", "Main")]
    [InlineData("/ui/login.lua", "ui_login")]
    [InlineData("/lib/json.lua", "json")]
    [InlineData("/lib/lib_util.lua", "util")]
    [InlineData("/ui/lib_x.lua", "ui_lib_x")]
    public void Files_have_module_keys(string file, string key) => Assert.Equal(key, LuaManager.GenLuaKey(file));

    [Fact]
    public void The_entry_module_runs_first_and_then_hears_all_that_happens()
    {
        var completed = new List<long>();
        WriteScript("ui/login", "return { name = ... }");
        WriteScript("lib/words", "return 'words'");
        StartScripts("""
            assert(require("ui.login") ~= nil and require("ui/login").name == "ui/login" and require("words") == "words")
            """);
        Assert.Equal("onStart; onInit; onEvent 117 0", TakeCalls());

        Scripts.DoGame();
        Scripts.DoLogin();
        Scripts.DoChangeBefore();
        Scripts.DoProto(7, "aGk=");
        Scripts.DoPush(8, "text");
        Assert.Equal("onGame; onLogin; onChangeBefore; onProto 7 aGk=; onPush 8 text", TakeCalls());

        EventDispatcher events = GlobalContext.eventDispatcher;
        events.Execute(KxEventType.OnPause, 5L, true);
        events.Execute(KxEventType.OnPause, 1, 2L, 3);
        events.Execute(KxEventType.OnPause, 1.5f, 2, 3);
        events.Execute(KxEventType.OnPause, [5, "x", null]);
        events.Execute(KxEventType.OnPause, []);
        Assert.Equal(
            "onEvent 3 5 true; onEvent 3 1 2 3; onEvent 3 1.5 2.0 3.0; onEvent 3 5 x nil; onEvent 3", TakeCalls());
    }

    [Fact]
    public void A_pause_stops_the_loop()
    {
        StartScripts();
        Step();
        TakeCalls();
        Step(2);
        Scripts.DoPauseLoop(true);
        Step(3);
        Scripts.DoPauseLoop(false);
        Step();
        Assert.Equal("onLoop; onLoop; onPause true; onPause false; onLoop", TakeCalls());
    }

    [Fact]
    public void Another_login_starts_the_scripts_at_once_and_an_updated_module_anew()
    {
        StartScripts("version = 1");
        TakeCalls();
        LuaMachine first = Scripts.Machine!;
        GlobalContext.Relogin(true);
        Step();
        Assert.False(first.IsOpen);

        WriteScript("Main", "version = 2");
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Step();
        Assert.True(Scripts.IsComplete);
        Assert.Equal(1, Ask<int>("version"));
    }

    [Fact]
    public void A_host_that_ended_while_it_loaded_stays_dead()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Step();
        LuaManager host = Scripts;
        Assert.False(host.IsComplete);
        GlobalContext.CleanFlowMgrs();
        Until(() => GlobalContext.resMgr.luaCaches.Count > 0);
        Step(2);
        Assert.Null(host!.Machine);
    }

    [Fact]
    public void A_host_reads_all_modules_where_the_last_one_ended_halfway()
    {
        WriteScript("Main", "version = 1");
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Step();
        Assert.False(Scripts.IsComplete);
        GlobalContext.resMgr.luaCaches["first"] = [];
        GlobalContext.CleanFlowMgrs();
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);
        Assert.Equal(1, Ask<int>("version"));
    }

    [Fact]
    public void A_module_whose_code_was_dropped_is_read_again_at_the_next_start()
    {
        StartScripts("version = 1 Kestrun.KxLuaHelper.RemoveLuaCache('Main')");
        WriteScript("Main", "version = 2");
        GlobalContext.CleanFlowMgrs();
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);
        Assert.Equal(2, Ask<int>("version"));
    }

    [Fact]
    public void The_scripts_hear_of_their_end()
    {
        StartScripts("""
            for _, hook in ipairs { "onQuit", "onClear", "onUninit" } do
                Kestrun.KxLuaCore[hook] = function() Kestrun.KxLuaHelper.LogError(hook) end
            end
            """);
        Scripts.DoQuit();
        GlobalContext.CleanFlowMgrs();
        Assert.Equal(["onQuit", "onClear", "onUninit"], Errors);
    }

    [Fact]
    public void A_script_that_asks_for_another_login_still_comes_to_its_end()
    {
        StartScripts("""
            function Kestrun.KxLuaCore.onLogin()
                Kestrun.KxLuaHelper.Relogin()
                Kestrun.KxLuaHelper.LogError("still here")
            end
            """);
        LuaManager host = Scripts;
        host.DoLogin();
        Step();
        Assert.Null(host.Machine);
        // The chain that starts again finds no scenes here.
        Assert.Equal("still here", Errors[0]);
    }

    [Fact]
    public void Scripts_that_want_another_login_when_they_end_because_of_one_end_once()
    {
        StartScripts("""
            function Kestrun.KxLuaCore.onClear()
                Kestrun.KxLuaHelper.LogError("cleared")
                Kestrun.KxLuaHelper.Relogin()
            end
            """);
        GlobalContext.appMgr.Relogin(true);
        Assert.Equal("cleared", Errors[0]);
        Assert.Equal(1, CountErrors("cleared"));
    }

    [Fact]
    public void Errors_in_scripts_are_logged_with_their_place_and_go_no_further()
    {
        ExpectErrors();
        WriteScript("ui/broken", "local function open()\n  local x = nil\n  x.y = 1\nend\nreturn open");
        StartScripts("Kestrun.KxLuaCore.onLogin = require('ui.broken')\nerror('at the end')");
        Scripts.DoLogin();
        Assert.Collection(Errors,
            error => Assert.Contains("Main:20: at the end", error),
            error =>
            {
                Assert.StartsWith("ui.broken:3: attempt to index a nil value (local 'x')", error);
                Assert.Contains("stack traceback:\n\tui.broken:3: in function", error);
            });
    }

    [Fact]
    public void Without_scripts_the_client_goes_on()
    {
        ExpectErrors();
        File.Delete(Path.Combine(DataFolder, "data/Lua/Main.lua"));
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);
        Scripts.DoLogin();
        Assert.Contains("module 'Main' not found", Assert.Single(Errors));
    }

    [Fact]
    public void Views_tell_the_scripts_of_their_life()
    {
        StartScripts("""
            heard = {}
            Kestrun.KxLuaCore.onEvent = function(id, view)
                if id < 20 then heard[#heard + 1] = id .. view.Name end
            end
            """);
        var view = new SceneObject("bag", typeof(KxLuaView));
        view.SetActive(false);
        EngineObject.Destroy(view);
        Step();
        Assert.Equal("14bag,15bag,16bag,17bag", Ask<string>("table.concat(heard, ',')"));
    }
}
