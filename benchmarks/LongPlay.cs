using System.Diagnostics;
using Engine;
using Kestrun.Desktop;
using Kestrun.Journeys;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// A simulated player plays the whole game in real time, among a hundred others and with local servers:
/// dotnet run -c Release --project benchmarks -- hour 60. The number is the duration in minutes. Every five minutes it prints the
/// memory and other resources in use, and the duration of the frames. With a display the game is also drawn.
/// </summary>
internal sealed class LongPlay : IDisposable
{
    private const int MINUTES_PER_REPORT = 5;
    private const int OTHER_PLAYERS = 100;
    private const double FRAME_SECONDS = 1 / 30.0;
    /// <summary>The longest time in seconds that the game's clock advances in one frame.</summary>
    private const float MAX_STEP = 1 / 3f;
    /// <summary>Seconds after which waiting for something fails.</summary>
    private const double TIMEOUT = 90;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-hour-").FullName;
    private readonly OnlineRun mGame;
    private readonly Process mOwnProcess = Process.GetCurrentProcess();
    /// <summary>The duration of each frame since the last report, in milliseconds.</summary>
    private readonly List<float> mFrames = [];
    /// <summary>The time on the run's clock at which the last frame began, or the last report ended.</summary>
    private double mLastTime;

    private LongPlay(bool isDrawn) => mGame = new(
        Path.Combine(SamplePackage.Folder, Packer.Publisher.WEB),
        new() { PackagePath = Stage.Package, DataPath = mFolder, Window = isDrawn, Width = 320, Height = 180 },
        RunFrame, TIMEOUT, "--crowd", $"{OTHER_PLAYERS}");

    public static int Run(int minutes)
    {
        bool hasDisplay = !string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY"));
        using var run = new LongPlay(isDrawn: hasDisplay);
        if (!FirstScene.Open())
            return 1;
        for (int minute = MINUTES_PER_REPORT; minute <= minutes; minute += MINUTES_PER_REPORT)
        {
            double remainingSeconds = minute * 60 - run.mGame.Clock.Elapsed.TotalSeconds;
            run.mGame.Player.Play((float)remainingSeconds);
            run.PrintReport(minute);
        }
        Console.WriteLine(string.Join(", ", run.mGame.Player.ActionCounts.Select(action => $"{action.Key} {action.Value}")));
        return run.mGame.Errors == 0 ? 0 : 1;
    }

    public void Dispose()
    {
        mGame.Dispose();
        mOwnProcess.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    private void PrintReport(int minute)
    {
        mFrames.Sort();
        float median = mFrames[mFrames.Count / 2], slowestHundredth = mFrames[^(mFrames.Count / 100 + 1)];
        string frames =
            $"frames of {median:F1} ms, one in a hundred takes {slowestHundredth:F0} ms or more, the longest {mFrames[^1]:F0} ms";

        // The garbage collector finds unused objects of the graphics card, and the next frame releases them.
        GC.Collect();
        GC.WaitForPendingFinalizers();
        mGame.Host.Step();
        mOwnProcess.Refresh();
        (long used, long reserved) = NativeMemory.Measure();
        Console.WriteLine($"{minute,3} min: {GC.GetTotalMemory(forceFullCollection: true) / 1048576f:F1} MB, the process " +
            $"{mOwnProcess.WorkingSet64 >> 20} MB, of which the C library uses {used >> 20} MB and keeps {reserved >> 20} MB for later, " +
            $"{mOwnProcess.HandleCount} open files, {GpuResource.AliveCount} objects on the graphics card, " +
            $"{GlobalContext.eventDispatcher.mEvent.HandlerCount} handlers; {frames}; {mGame.Errors} errors");
        mFrames.Clear();
        mLastTime = mGame.Clock.Elapsed.TotalSeconds;
    }

    private void RunFrame()
    {
        double start = mGame.Clock.Elapsed.TotalSeconds;
        mGame.Host.Step(Math.Min((float)(start - mLastTime), MAX_STEP));
        mLastTime = start;
        double seconds = mGame.Clock.Elapsed.TotalSeconds - start;
        mFrames.Add((float)seconds * 1000);
        if (seconds < FRAME_SECONDS)
            Thread.Sleep(TimeSpan.FromSeconds(FRAME_SECONDS - seconds));
    }
}
