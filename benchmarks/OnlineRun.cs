using System.Diagnostics;
using Engine;
using Kestrun.Desktop;
using Kestrun.Game;
using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// The whole game with a simulated player, connected to local servers that it starts. Errors are printed as soon as they
/// occur.
/// </summary>
internal sealed class OnlineRun : IDisposable
{
    private readonly Process mServers;
    private readonly Action mRunFrame;
    private readonly double mTimeout;

    /// <param name="web">The folder with the files that the web server provides.</param>
    /// <param name="runFrame">Runs one frame of the game.</param>
    /// <param name="timeout">Seconds after which waiting for something fails.</param>
    /// <param name="serverOptions">Further options for the servers.</param>
    public OnlineRun(string web, HostOptions options, Action runFrame, double timeout, params string[] serverOptions)
    {
        mRunFrame = runFrame;
        mTimeout = timeout;
        // With port 0, the servers choose free ports.
        var servers = LocalServers.StartAsync(
        [
            Path.Combine(AppContext.BaseDirectory, "kestrun-server"), "--package", options.PackagePath!, "--content", web,
            "--login", "0", "--logic", "0", "--web", "0", .. serverOptions,
        ]).Result;
        mServers = servers?.Process ?? throw new InvalidOperationException("The servers didn't start.");
        Host = new Host(options);
        // Don't print the client's log, so that the errors are easy to see.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        Log.Received += OnLogLine;
        Player = new RandomPlayer(Until, seed: 1);
    }

    public Host Host { get; }
    public RandomPlayer Player { get; }
    public Stopwatch Clock { get; } = Stopwatch.StartNew();
    public int Errors { get; private set; }

    /// <param name="name">What the method waits for, for the error message.</param>
    public void Until(Func<bool> isDone, string name)
    {
        double start = Clock.Elapsed.TotalSeconds;
        while (!isDone())
        {
            mRunFrame();
            if (Clock.Elapsed.TotalSeconds - start > mTimeout)
                throw new TimeoutException($"After {Clock.Elapsed} still waiting for {name}, " +
                    $"at {string.Join(", ", GlobalContext.chainNodeMgr.OrNull()?.activeNodes ?? [])}");
        }
    }

    public void Dispose()
    {
        Host.Dispose();
        mServers.Kill();
        mServers.Dispose();
    }

    private void OnLogLine(LogLine line)
    {
        if (line.Level is not (LogLevel.Error or LogLevel.Exception))
            return;
        Errors++;
        Console.WriteLine($"{Clock.Elapsed:hh\\:mm\\:ss}, while the player {Player.CurrentAction}: {line.Text}\n{line.Stack}");
    }
}
