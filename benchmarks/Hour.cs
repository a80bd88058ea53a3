using System.Diagnostics;
using Engine;
using Kestrun.Desktop;
using Kestrun.Journeys;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// The whole client plays by itself among a hundred others, in real time and against servers of its own:
/// dotnet run -c Release --project benchmarks -- hour 60. Every five minutes it tells what it holds and how long its frames
/// took. With a display it is also drawn.
/// </summary>
internal sealed class Hour : IDisposable
{
    private const int PERIOD = 5;
    private const int STRANGERS = 100;
    private const double FRAME = 1 / 30.0;
    private const float LONGEST_FRAME = 1 / 3f;
    /// <summary>Seconds after which nothing comes any more.</summary>
    private const double PATIENCE = 90;

    private readonly string mFolder = Directory.CreateTempSubdirectory("kestrun-hour-").FullName;
    private readonly LongRun mGame;
    private readonly Process mSelf = Process.GetCurrentProcess();
    /// <summary>Milliseconds that each frame since the last report took.</summary>
    private readonly List<float> mFrames = [];
    private double mLast;

    private Hour(bool isDrawn) => mGame = new(
        Path.Combine(SamplePackage.Folder, Packer.Publisher.WEB),
        new() { PackagePath = Stage.Package, DataPath = mFolder, Window = isDrawn, Width = 320, Height = 180 },
        Frame, PATIENCE, "--crowd", $"{STRANGERS}");

    public static int Run(int minutes)
    {
        using var run = new Hour(Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 });
        if (!FirstScene.Open())
            return 1;
        for (int minute = PERIOD; minute <= minutes; minute += PERIOD)
        {
            run.mGame.Player.Play((float)(minute * 60 - run.mGame.Clock.Elapsed.TotalSeconds));
            run.Report(minute);
        }
        Console.WriteLine(string.Join(", ", run.mGame.Player.Deeds.Select(deed => $"{deed.Key} {deed.Value}")));
        return run.mGame.Errors == 0 ? 0 : 1;
    }

    public void Dispose()
    {
        mGame.Dispose();
        mSelf.Dispose();
        Directory.Delete(mFolder, recursive: true);
    }

    private void Report(int minute)
    {
        mFrames.Sort();
        string frames = $"frames {mFrames[mFrames.Count / 2]:F1} ms, one in a hundred {mFrames[^(mFrames.Count / 100 + 1)]:F0} ms, " +
            $"the longest {mFrames[^1]:F0} ms";
        // What the collector finds, the next frame gives back.
        GC.Collect();
        GC.WaitForPendingFinalizers();
        mGame.Host.Step();
        mSelf.Refresh();
        (long used, long kept) = NativeMemory.Measure();
        Console.WriteLine($"{minute,3} min: {GC.GetTotalMemory(forceFullCollection: true) / 1048576f:F1} MB, the process " +
            $"{mSelf.WorkingSet64 >> 20} MB with {used >> 20} MB of the C library and {kept >> 20} MB that it keeps for later, " +
            $"{mSelf.HandleCount} open files, {GpuResource.AliveCount} objects on the graphics card, " +
            $"{GlobalContext.eventDispatcher.mEvent.HandlerCount} handlers; {frames}; {mGame.Errors} errors");
        mFrames.Clear();
        mLast = mGame.Clock.Elapsed.TotalSeconds;
    }

    private void Frame()
    {
        double now = mGame.Clock.Elapsed.TotalSeconds;
        mGame.Host.Step(Math.Min((float)(now - mLast), LONGEST_FRAME));
        mLast = now;
        double taken = mGame.Clock.Elapsed.TotalSeconds - now;
        mFrames.Add((float)taken * 1000);
        if (taken < FRAME)
            Thread.Sleep(TimeSpan.FromSeconds(FRAME - taken));
    }
}
