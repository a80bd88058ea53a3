/*
 * Tests the script host through its life in a client: loading, start, calls into the scripts,
 * pause, errors, end and the next login. The tests write Lua files and start the client with Init
 * for Start and then for Update, or through StartScripts. They let frames pass with Step or Until.
 * What the scripts did is then read from the recorded calls, from the logged errors or from Lua
 * globals. TakeCalls empties the record, so each call of it covers only what happened since the
 * one before.
 */
using Engine;
using Kestrun.Game;
using Lua;

namespace Kestrun.Tests.Script;

public sealed class LuaManagerTests : ScriptHostTest
{
    /// <summary>The numbers of two events, as scripts receive them.</summary>
    private const int PAUSE_EVENT = 3, SCRIPTS_STARTED_EVENT = 117;

    /// <summary>
    /// The key consists of the folders and the name. Modules in the folder "lib" have a short key, without the folder and
    /// without the prefix "lib_".
    /// </summary>
    [Theory]
    [InlineData("/Main.lua", "Main")]
    [InlineData("/ui/login.lua", "ui_login")]
    [InlineData("/lib/json.lua", "json")]
    [InlineData("/lib/lib_util.lua", "util")]
    [InlineData("/ui/lib_x.lua", "ui_lib_x")]
    public void The_cache_key_of_a_script_file_depends_on_its_path(string file, string key) =>
        Assert.Equal(key, LuaManager.GenLuaKey(file));

    /// <summary>
    /// In Lua, "..." in a module holds the name that it is loaded with, so the second assertion
    /// checks the name that "ui/login" sees. The module in "lib" is found without its folder.
    /// </summary>
    [Fact]
    public void Modules_have_several_names_and_those_in_lib_have_a_short_one()
    {
        WriteScript("ui/login", "return { name = ... }");
        WriteScript("lib/words", "return 'words'");

        StartScripts("""
            assert(require("ui.login") ~= nil)
            assert(require("ui/login").name == "ui/login")
            assert(require("words") == "words")
            """);

        Assert.False(Scripts.IsBroken);
    }

    [Fact]
    public void Scripts_are_notified_after_the_entry_module_has_run()
    {
        StartScripts();
        // The order matters: onStart, then onInit, and the event for started scripts last, with
        // the argument 0.
        Assert.Equal(["onStart", "onInit", $"onEvent {SCRIPTS_STARTED_EVENT} 0"], TakeCalls());

        Scripts.DoGame();
        Scripts.DoLogin();
        Scripts.DoChangeBefore();
        Scripts.DoProto(7, "aGk=");
        Scripts.DoPush(8, "text");
        Assert.Equal(["onGame", "onLogin", "onChangeBefore", "onProto 7 aGk=", "onPush 8 text"], TakeCalls());
    }

    [Fact]
    public void Scripts_receive_events_with_any_arguments()
    {
        StartScripts();
        // Drops the calls of the start, which would otherwise come before the events compared
        // below.
        TakeCalls();

        EventDispatcher events = GlobalContext.eventDispatcher;
        events.Execute(KxEventType.OnPause, 5L, true);
        events.Execute(KxEventType.OnPause, 1, 2L, 3);
        // With one float, all three arguments become floats.
        events.Execute(KxEventType.OnPause, 1.5f, 2, 3);
        // An array is spread into single arguments. Its null arrives as nil and keeps its place,
        // and an empty array leaves only the number of the event.
        events.Execute(KxEventType.OnPause, [5, "x", null]);
        events.Execute(KxEventType.OnPause, []);

        Assert.Equal(
            [
                $"onEvent {PAUSE_EVENT} 5 true", $"onEvent {PAUSE_EVENT} 1 2 3", $"onEvent {PAUSE_EVENT} 1.5 2.0 3.0",
                $"onEvent {PAUSE_EVENT} 5 x nil", $"onEvent {PAUSE_EVENT}",
            ],
            TakeCalls());
    }

    [Fact]
    public void Scripts_are_not_called_in_each_frame_during_a_pause()
    {
        StartScripts();
        Step();
        TakeCalls();

        // Two frames before the pause, three in it and one after it give 2 + 0 + 1 calls of
        // onLoop.
        Step(2);
        Scripts.DoPauseLoop(true);
        Step(3);
        Scripts.DoPauseLoop(false);
        Step();

        Assert.Equal(["onLoop", "onLoop", "onPause true", "onPause false", "onLoop"], TakeCalls());
    }

    [Fact]
    public void The_next_login_starts_the_scripts_immediately_with_the_cached_code()
    {
        StartScripts("version = 1");
        // Keeps the first machine, because the host has another one after the next login.
        LuaMachine firstMachine = Scripts.Machine!;
        GlobalContext.Relogin(bReset: true);
        Step();
        Assert.False(firstMachine.IsOpen);

        // The file on disk now differs from the cached code. The result 1 below shows that the new
        // start ran the cached code.
        WriteScript("Main", "version = 2");
        GlobalContext.Init(GlobalContext.ContextType.Update);
        // One frame must be enough here, unlike at a first start, where the modules are still
        // loading after one frame.
        Step();

        Assert.True(Scripts.IsComplete);
        Assert.Equal(1, Evaluate<int>("version"));
    }

    [Fact]
    public void Scripts_do_not_start_if_the_session_ends_while_they_are_loading()
    {
        LuaManager host = StartLoading();

        GlobalContext.CleanFlowMgrs();
        // The load that was under way still finishes and fills the cache. Only after that could
        // the host wrongly start a machine, so the test waits for it and then gives the host two
        // more frames.
        Until(() => GlobalContext.resMgr.luaCaches.Count > 0);
        Step(2);

        Assert.Null(host.Machine);
    }

    /// <summary>
    /// A cache that holds some modules must not pass for a complete one. If the next start relied
    /// on it, "Main" would not be run and "version" would have no value.
    /// </summary>
    [Fact]
    public void The_next_start_reads_all_modules_if_the_last_one_ended_while_they_were_loading()
    {
        WriteScript("Main", "version = 1");
        StartLoading();
        // This module has been loaded before the end, but the entry module hasn't.
        GlobalContext.resMgr.luaCaches["first"] = [];
        GlobalContext.CleanFlowMgrs();

        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);

        Assert.Equal(1, Evaluate<int>("version"));
    }

    /// <summary>
    /// The entry module removes its own code from the cache while it runs. The rewritten file is
    /// therefore read at the next start and gives 2, whereas with the code still cached the same
    /// change has no effect.
    /// </summary>
    [Fact]
    public void The_next_start_reads_a_module_again_if_its_code_was_removed_from_the_cache()
    {
        StartScripts("version = 1 Kestrun.KxLuaHelper.RemoveLuaCache('Main')");
        WriteScript("Main", "version = 2");

        GlobalContext.CleanFlowMgrs();
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);

        Assert.Equal(2, Evaluate<int>("version"));
    }

    [Fact]
    public void Scripts_are_notified_of_their_end()
    {
        // The handlers write to the error log, because that can still be read after the scripts
        // have ended.
        StartScripts("""
            for _, name in ipairs { "onQuit", "onClear", "onUninit" } do
                Kestrun.KxLuaCore[name] = function() Kestrun.KxLuaHelper.LogError(name) end
            end
            """);

        Scripts.DoQuit();
        GlobalContext.CleanFlowMgrs();

        Assert.Equal(["onQuit", "onClear", "onUninit"], Errors);
    }

    /// <summary>
    /// The request comes from a function that the machine is still running. The machine must stay
    /// open until that function returns, and is gone once the next frame has passed.
    /// </summary>
    [Fact]
    public void A_script_function_that_requests_a_new_login_still_runs_to_its_end()
    {
        StartScripts("""
            function Kestrun.KxLuaCore.onLogin()
                Kestrun.KxLuaHelper.Relogin()
                Kestrun.KxLuaHelper.LogError("still running")
            end
            """);
        LuaManager host = Scripts;

        host.DoLogin();
        Step();

        Assert.Null(host.Machine);
        // More errors follow, because the new login doesn't find its scenes in this test.
        Assert.Equal("still running", Errors[0]);
    }

    /// <summary>
    /// The scripts ask for a login from within onClear, while a login is already ending them. If
    /// that request ended them again, onClear would call itself through it, and "cleared" would be
    /// logged more than once.
    /// </summary>
    [Fact]
    public void A_login_that_scripts_request_while_they_end_does_not_end_them_a_second_time()
    {
        StartScripts("""
            function Kestrun.KxLuaCore.onClear()
                Kestrun.KxLuaHelper.LogError("cleared")
                Kestrun.KxLuaHelper.Relogin()
            end
            """);

        // A new login ends the scripts, which calls "onClear".
        GlobalContext.appMgr.Relogin(bReset: true);

        Assert.Equal("cleared", Errors[0]);
        // Counts this one text instead of all errors, so that other errors of the new login don't
        // matter.
        Assert.Equal(1, CountErrors("cleared"));
    }

    [Fact]
    public void Errors_in_scripts_are_logged_with_their_line_and_do_not_stop_the_client()
    {
        ExpectErrors();
        WriteScript("ui/broken", """
            local function open()
                local x = nil
                x.y = 1
            end
            return open
            """);

        // The module returns its function "open", which becomes onLogin. Its error therefore comes
        // only with DoLogin, after the error of the entry module, and shows that the scripts are
        // still called after that one.
        StartScripts("""
            Kestrun.KxLuaCore.onLogin = require('ui.broken')
            error('at the end')
            """);
        Scripts.DoLogin();

        Assert.Collection(Errors,
            error => Assert.Contains($"Main:{RECORDER_LINES + 2}: at the end", error),
            error =>
            {
                Assert.StartsWith("ui.broken:3: attempt to index a nil value (local 'x')", error);
                Assert.Contains("stack traceback:\n\tui.broken:3: in function", error);
            });
    }

    [Fact]
    public void The_client_runs_without_scripts()
    {
        ExpectErrors();
        // Only the entry module is removed. The start must still complete, and the later DoLogin
        // must not add a second error.
        File.Delete(Path.Combine(DataFolder, "data/Lua/Main.lua"));

        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);
        Scripts.DoLogin();

        Assert.Contains("module 'Main' not found", Assert.Single(Errors));
    }

    [Fact]
    public void Scripts_are_notified_when_a_view_is_created_enabled_disabled_and_destroyed()
    {
        // The numbers of the events, as scripts receive them.
        const int CREATED = 14, ENABLED = 15, DISABLED = 16, DESTROYED = 17;
        StartScripts("""
            viewEvents = {}
            Kestrun.KxLuaCore.onEvent = function(id, view)
                -- Events with higher numbers aren't about views.
                if id < 20 then viewEvents[#viewEvents + 1] = id .. " " .. view.Name end
            end
            """);

        // Creating the object raises both the created and the enabled event. It is disabled before
        // it is destroyed, so its destruction must not report it as disabled again.
        var view = new SceneObject("bag", typeof(KxLuaView));
        view.SetActive(false);
        EngineObject.Destroy(view);
        Step();

        Assert.Equal(
            $"{CREATED} bag, {ENABLED} bag, {DISABLED} bag, {DESTROYED} bag", Evaluate<string>("table.concat(viewEvents, ', ')"));
    }

    /// <summary>Starts the client, and stops waiting before its scripts are loaded.</summary>
    private LuaManager StartLoading()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Step();
        // Makes sure that the tests really act during the loading. If one frame were enough to
        // load the scripts, they would check nothing.
        Assert.False(Scripts.IsComplete);
        return Scripts;
    }
}
