using Engine;
using Kestrun.Game;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests;

/// <summary>
/// A client without a window that updates its files and then exits. It is a process of its own, so that tests can kill
/// it. It also exits at its first error, unless the test expects errors.
/// </summary>
internal static class Program
{
    private const int MAX_LINES_BEFORE_ERROR = 8;

    /// <param name="args">
    /// The package folder and the data folder. With any third argument, errors don't end the client.
    /// </param>
    /// <returns>1 after an error. The file "end.txt" in the data folder then has its text.</returns>
    private static int Main(string[] args)
    {
        string packageFolder = args[0];
        string dataFolder = args[1];
        bool areErrorsExpected = args.Length > 2;
        string? error = null;
        var latestLines = new Queue<string>();

        using var host = new Host(new HostOptions { PackagePath = packageFolder, DataPath = dataFolder });
        if (!areErrorsExpected)
            Log.Received += OnLogLine;
        Scenes.Define("loading", () => { });
        Scenes.Define("login", () => { });
        GlobalContext.isMobilePlatform = false;
        GlobalContext.isTestUpdate = true;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.chainNodeMgr.Run();
        // The version is 0 until the update has finished.
        while (GlobalContext.verMgr.currentResVersion == 0 && error is null)
        {
            host.Step();
            Thread.Sleep(1);
        }
        Files.Replace(Path.Combine(dataFolder, "end.txt"), error ?? "");
        return error is null ? 0 : 1;

        // The lines before an error often show its cause, so they become part of the error text.
        void OnLogLine(LogLine line)
        {
            latestLines.Enqueue(line.Text);
            if (latestLines.Count > MAX_LINES_BEFORE_ERROR)
                latestLines.Dequeue();
            if (line.Level is LogLevel.Error or LogLevel.Exception)
                error ??= string.Join('\n', latestLines);
        }
    }
}
