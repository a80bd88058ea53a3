using Lua;

namespace Kestrun.Tests.Script;

/// <summary>The sample game's scripts wait for what they show.</summary>
public sealed class SampleAssetTests
{
    /// <summary>A slow machine takes its time, and a change of place makes the client forget who waits.</summary>
    [Fact]
    public void What_comes_late_comes_and_what_is_missing_ends_the_wait()
    {
        List<string> errors = [];
        var machine = new LuaMachine(errors.Add);
        foreach (string script in (string[])["events", "routines", "assets"])
            Run($"package.preload.{script} = function() {File.ReadAllText($"{SampleContent.Folder}/scripts/lib/{script}.lua")}\nend");
        Run("""
            local now, asked, isThere, isKnown = 0, 0, false, true
            Engine = { Time = setmetatable({}, { __index = function() return now end }) }
            Kestrun = { KxLuaHelper = { LogError = error } }
            function Kestrun.KxLuaHelper.LoadResource(_, _, _, id)
                asked = id or asked
                if id and not isKnown then require("events").raise(require("events").RESOURCE_MISSING, id) end
                return isThere and "hero" or nil
            end
            local assets, events, routines = require("assets"), require("events"), require("routines")
            local function pass(seconds)
                for _ = 1, seconds do
                    now = now + 1
                    routines.step()
                end
            end
            local found = "nothing"
            routines.start(function() found = assets.load("hero") end)
            pass(35)
            assert(found == "nothing")
            isThere = true
            pass(11)
            assert(found == "hero")

            isThere = false
            routines.start(function() found = assets.load("ghost") end)
            pass(25)
            events.raise(events.RESOURCE_MISSING, asked)
            assert(found == nil)

            isKnown, found = false, "nothing"
            routines.start(function() found = assets.load("nobody") end)
            assert(found == nil)
            """);
        machine.Close();

        void Run(string code) => Assert.True(machine.Run(code), string.Join("\n", errors));
    }
}
