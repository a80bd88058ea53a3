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
        var last = new Queue<string>();
        using var host = new Host(new HostOptions { PackagePath = args[0], DataPath = args[1] });
        if (args.Length == 2)
            Log.Received += Watch;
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

        // What comes before an error often tells its reason.
        void Watch(LogLine line)
        {
            last.Enqueue(line.Text);
            if (last.Count > 8)
                last.Dequeue();
            if (line.Level is LogLevel.Error or LogLevel.Exception)
                error ??= string.Join('\n', last);
        }
    }
}
