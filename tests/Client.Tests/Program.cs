using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests;

/// <summary>
/// A client without a window that brings itself up to date and ends: a process of its own, which tests can kill. It ends
/// with its first error too, unless the test expects some.
/// </summary>
internal static class Program
{
    private static int Main(string[] args)
    {
        string? error = null;
        using var host = new Host(new HostOptions { PackagePath = args[0], DataPath = args[1] });
        if (args.Length == 2)
            Log.Received += line => error ??= line.Level is LogLevel.Error or LogLevel.Exception ? line.Text : null;
        Scenes.Define("loading", () => { });
        Scenes.Define("login", () => { });
        GlobalContext.isMobilePlatform = false;
        GlobalContext.isTestUpdate = true;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        while (GlobalContext.verMgr.currentResVersion == 0 && error is null)
        {
            host.Step();
            Thread.Sleep(1);
        }
        Files.Replace(Path.Combine(args[1], "end.txt"), error ?? "");
        return error is null ? 0 : 1;
    }
}
