/*
 * Checks that a login runs the cached script modules again and that newly published content
 * replaces them. The test publishes a module that returns 1, logs in twice, then publishes one
 * that returns 2 and logs in once more.
 */
using Kestrun.Game;
using Kestrun.Tests.Assets;
using Lua;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Script;

public sealed class ScriptBundleTests : PackedTest
{
    private const string MODULE = "number";

    [Fact]
    public void A_login_uses_the_cached_scripts_until_an_update_brings_new_ones()
    {
        WriteContent($"scripts/lib/{MODULE}.lua", "return 1");
        WriteContent("scripts/Main.lua", $"version = require('{MODULE}')");
        PublishAndStart();
        Assert.Equal(1, LogInAndGetVersion());
        byte[] cachedCode = Bundles.luaCaches[MODULE];

        Assert.Equal(1, LogInAndGetVersion());
        // Equal bytes would not be enough here: only the same array instance shows that the second
        // login left the cache entry untouched.
        Assert.Same(cachedCode, Bundles.luaCaches[MODULE]);

        WriteContent($"scripts/lib/{MODULE}.lua", "return 2");
        PublishAndStart();
        Assert.Equal(2, LogInAndGetVersion());
    }

    /// <summary>Starts the scripts again, and returns the value of their variable "version".</summary>
    private int LogInAndGetVersion()
    {
        GlobalContext.Relogin(true);
        Step();
        GlobalContext.Init(ContextType.Update);
        Until(() => GlobalContext.luaManager.IsComplete, "the scripts");
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        return globals.Get<int>("version");
    }
}
