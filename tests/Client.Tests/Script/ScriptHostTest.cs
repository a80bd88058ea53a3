using Lua;

namespace Kestrun.Tests.Script;

/// <summary>The base of tests with scripts of their own in the client's script host.</summary>
public abstract class ScriptHostTest : ClientTest
{
    /// <summary>Registers every hook, and keeps what each is called with.</summary>
    private const string RECORDER = """
        calls = {}
        local function note(hook)
            return function(...)
                local parts = { hook }
                for i = 1, select("#", ...) do parts[#parts + 1] = tostring((select(i, ...))) end
                calls[#calls + 1] = table.concat(parts, " ")
            end
        end
        for _, hook in ipairs { "onStart", "onGame", "onInit", "onUninit", "onLogin", "onLogout", "onChangeBefore",
                "onChangeAfter", "onDaily", "onLoop", "onPause", "onClear", "onQuit", "onProto", "onPush", "onEvent",
                "onData" } do
            Kestrun.KxLuaCore[hook] = note(hook)
        end
        function takeCalls()
            local all = table.concat(calls, "; ")
            calls = {}
            return all
        end

        """;

    protected static Game.LuaManager Scripts => GlobalContext.luaManager;

    /// <summary>The clock stands still, so that nobody's patience ends before the machine's.</summary>
    protected override float FrameTime => 0;

    /// <summary>Brings up the client with these scripts, and waits until they run.</summary>
    protected void StartScripts(string main = "")
    {
        WriteScript("Main", RECORDER + main);
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete, "the scripts");
    }

    /// <summary>What the scripts have heard since the last time.</summary>
    protected static string TakeCalls() => Ask<string>("takeCalls()");

    protected static T Ask<T>(string expression)
    {
        Assert.True(Scripts.Machine!.Run($"function ask() return {expression} end"));
        using LuaTable globals = Scripts.Machine.GetGlobals();
        using LuaFunction ask = globals.Get<LuaFunction>("ask");
        return ask.CallWithResult<T>();
    }
}
