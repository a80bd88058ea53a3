using Lua;

namespace Kestrun.Tests.Script;

/// <summary>The base of tests that run their own scripts in the client.</summary>
public abstract class ScriptHostTest : ClientTest
{
    /// <summary>
    /// Registers a function for each notification of the client. The functions record their calls, with the arguments.
    /// </summary>
    private const string RECORDER = """
        calls = {}
        local function createRecorder(name)
            return function(...)
                local parts = { name }
                for i = 1, select("#", ...) do parts[#parts + 1] = tostring((select(i, ...))) end
                calls[#calls + 1] = table.concat(parts, " ")
            end
        end
        for _, name in ipairs { "onStart", "onGame", "onInit", "onUninit", "onLogin", "onLogout", "onChangeBefore",
                "onChangeAfter", "onDaily", "onLoop", "onPause", "onClear", "onQuit", "onProto", "onPush", "onEvent",
                "onData" } do
            Kestrun.KxLuaCore[name] = createRecorder(name)
        end
        function takeCalls()
            local result = table.concat(calls, "; ")
            calls = {}
            return result
        end

        """;

    /// <summary>The number of lines in the module "Main" before the code of the test.</summary>
    protected static readonly int RECORDER_LINES = RECORDER.Count(character => character == '\n');

    protected static Game.LuaManager Scripts => GlobalContext.luaManager;

    /// <summary>No time passes for the client while the test waits, so its timeouts can't end on a slow machine.</summary>
    protected override float FrameTime => 0;

    /// <summary>Starts the client with this code in the scripts' entry module, and waits until it has run.</summary>
    protected void StartScripts(string main = "")
    {
        WriteScript("Main", RECORDER + main);
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete, "the scripts");
    }

    /// <summary>
    /// Returns the functions that the client has called in the scripts since the last call of this method, each with its
    /// arguments: "onPause true".
    /// </summary>
    protected static string[] TakeCalls() =>
        Evaluate<string>("takeCalls()").Split("; ", StringSplitOptions.RemoveEmptyEntries);

    /// <summary>Returns the value of a Lua expression.</summary>
    protected static T Evaluate<T>(string expression)
    {
        Assert.True(Scripts.Machine!.Run($"function evaluate() return {expression} end"));
        using LuaTable globals = Scripts.Machine.GetGlobals();
        using LuaFunction evaluate = globals.Get<LuaFunction>("evaluate");
        return evaluate.CallWithResult<T>();
    }
}
