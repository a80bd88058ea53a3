using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests;

/// <summary>
/// A client without a window that brings itself up to date and ends: a process of its own, which tests can kill.
/// </summary>
internal static class Program
{
    private static int Main(string[] args)
    {
        using var host = new Host(new HostOptions { PackagePath = args[0], DataPath = args[1] });
        Scenes.Define("loading", () => { });
        Scenes.Define("login", () => { });
        GlobalContext.isMobilePlatform = false;
        GlobalContext.isTestUpdate = true;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        while (GlobalContext.verMgr.currentResVersion == 0)
        {
            host.Step();
            Thread.Sleep(1);
        }
        return 0;
    }
}
