using Lua;

namespace Kestrun.Tests.Script;

/// <summary>Tests how the sample game's scripts wait for assets.</summary>
public sealed class SampleAssetTests : IDisposable
{
    /// <summary>
    /// Replaces the parts of the client that the module "assets" uses. A test sets whether the client can load assets, and
    /// whether it knows them at all. One frame passes in each second.
    /// </summary>
    private const string FAKE_CLIENT = """
        local now = 0
        lastRequestId, isLoaded, isKnown = 0, false, true
        Engine = { Time = setmetatable({}, { __index = function() return now end }) }
        Kestrun = { KxLuaHelper = { LogError = error } }
        function Kestrun.KxLuaHelper.LoadResource(_, _, _, id)
            lastRequestId = id or lastRequestId
            if id and not isKnown then require("events").raise(require("events").RESOURCE_MISSING, id) end
            return isLoaded and "hero" or nil
        end
        assets, events, routines = require("assets"), require("events"), require("routines")
        function waitSeconds(seconds)
            for _ = 1, seconds do
                now = now + 1
                routines.step()
            end
        end
        result = "nothing yet"
        function startLoading() routines.start(function() result = assets.load("hero") end) end
        """;

    private readonly List<string> mErrors = [];
    private readonly LuaMachine mMachine;

    public SampleAssetTests()
    {
        mMachine = new LuaMachine(mErrors.Add);
        foreach (string module in (string[])["events", "routines", "assets"])
        {
            string code = File.ReadAllText($"{SampleContent.Folder}/scripts/lib/{module}.lua");
            Run($"package.preload.{module} = function() {code}\nend");
        }
        Run(FAKE_CLIENT);
    }

    public void Dispose() => mMachine.Close();

    /// <summary>
    /// No event reports that the asset is loaded. In the game, this event is missing if a change of scene has cancelled the
    /// load. So the scripts try again every ten seconds.
    /// </summary>
    [Fact]
    public void A_script_receives_an_asset_however_late_it_is_loaded() => Run("""
        startLoading()
        waitSeconds(35)
        assert(result == "nothing yet")

        -- From now on, the client can load the asset.
        isLoaded = true
        waitSeconds(11)
        assert(result == "hero")
        """);

    [Fact]
    public void Waiting_ends_when_the_client_reports_that_an_asset_is_missing() => Run("""
        startLoading()
        -- The scripts request the asset three times: now, after 10 seconds and after 20.
        waitSeconds(25)
        assert(result == "nothing yet")

        events.raise(events.RESOURCE_MISSING, lastRequestId)
        assert(result == nil)
        """);

    [Fact]
    public void A_script_does_not_wait_for_an_asset_that_the_client_does_not_know() => Run("""
        -- Let the replaced client report at once that it doesn't know the asset.
        isKnown = false
        startLoading()
        -- "startLoading" stores what the load returns. Until then, the result is "nothing yet".
        assert(result == nil)
        """);

    private void Run(string code) => Assert.True(mMachine.Run(code), string.Join("\n", mErrors));
}
