using System.Diagnostics;
using Engine;
using Kestrun.Desktop;
using Kestrun.Game;
using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>The whole game and servers of its own, for somebody who plays by himself. Errors are told as they come.</summary>
internal sealed class LongRun : IDisposable
{
    private readonly Process mServers;
    private readonly Action mFrame;
    private readonly double mPatience;

    /// <param name="web">What the servers give out.</param>
    /// <param name="frame">Lets a frame pass.</param>
    /// <param name="patience">Seconds after which nothing comes any more.</param>
    /// <param name="more">Options for the servers.</param>
    public LongRun(string web, HostOptions options, Action frame, double patience, params string[] more)
    {
        (mFrame, mPatience) = (frame, patience);
        mServers = LocalServers.StartAsync(
        [
            Path.Combine(AppContext.BaseDirectory, "kestrun-server"), "--package", options.PackagePath!, "--content", web,
            "--login", "0", "--logic", "0", "--web", "0", .. more,
        ]).Result?.Process ?? throw new InvalidOperationException("The servers didn't start.");
        Host = new Host(options);
        // What else the client has to say would hide it.
        Prefs.Set(Setting.IS_SHOW_LOG, 0);
        Log.Received += Note;
        Player = new Wanderer(Until, seed: 1);
    }

    public Host Host { get; }
    public Wanderer Player { get; }
    public Stopwatch Clock { get; } = Stopwatch.StartNew();
    public int Errors { get; private set; }

    public void Until(Func<bool> holds, string what)
    {
        for (double start = Clock.Elapsed.TotalSeconds; !holds();)
        {
            mFrame();
            if (Clock.Elapsed.TotalSeconds - start > mPatience)
                throw new TimeoutException($"After {Clock.Elapsed} still waiting for {what}, " +
                    $"at {string.Join(", ", GlobalContext.chainNodeMgr.OrNull()?.activeNodes ?? [])}");
        }
    }

    public void Dispose()
    {
        Host.Dispose();
        mServers.Kill();
        mServers.Dispose();
    }

    private void Note(LogLine line)
    {
        if (line.Level is not (LogLevel.Error or LogLevel.Exception))
            return;
        Errors++;
        Console.WriteLine($"{Clock.Elapsed:hh\\:mm\\:ss}, while he {Player.Doing}: {line.Text}\n{line.Stack}");
    }
}
