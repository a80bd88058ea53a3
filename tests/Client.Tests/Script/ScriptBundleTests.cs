using Kestrun.Game;
using Kestrun.Tests.Assets;
using Lua;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Script;

public sealed class ScriptBundleTests : PackedTest
{
    [Fact]
    public void Another_login_runs_the_scripts_that_an_update_brought()
    {
        WriteContent("scripts/lib/number.lua", "return 1");
        WriteContent("scripts/Main.lua", "version = require('number')");
        PublishAndStart();
        Assert.Equal(1, Login());
        byte[] loaded = Bundles.luaCaches["number"];
        Assert.Equal(1, Login());
        Assert.Same(loaded, Bundles.luaCaches["number"]);

        WriteContent("scripts/lib/number.lua", "return 2");
        PublishAndStart();
        Assert.Equal(2, Login());
    }

    private int Login()
    {
        GlobalContext.Relogin(true);
        Step();
        GlobalContext.Init(ContextType.Update);
        Until(() => GlobalContext.luaManager.IsComplete, "the scripts");
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        return globals.Get<int>("version");
    }
}
