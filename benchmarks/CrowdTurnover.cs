using System.Diagnostics;
using Engine;
using Kestrun.Tests;
using Kestrun.Tests.Entities;
using Kestrun.Tests.Util;

namespace Kestrun.Benchmarks;

/// <summary>
/// A hundred players appear, change clothes, mount, are hit and disappear, again and again:
/// dotnet run -c Release --project benchmarks -- lives 1000. The number is that of the repetitions. The memory and other
/// resources in use must not grow. With a display the players are also drawn.
/// </summary>
internal sealed class CrowdTurnover : IDisposable
{
    private const int PLAYERS = 100, REPORTS = 10;

    private readonly Host mHost;
    private readonly PlayerCrowd mCrowd;

    private CrowdTurnover(bool isDrawn)
    {
        mHost = new Host(new() { PackagePath = Stage.Package, Window = isDrawn, Width = 320, Height = 180 });
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*");
        Ground.Create(20);
        WindowHelper.InitSceen();
        GlobalContext.luaManager = null!;
        if (isDrawn)
            new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform.Position = new(0, 2, -20);
        GlobalContext.loginManager.playerInfo.entityId = 1;
        GlobalContext.loginManager.playerInfo.prof = 1;
        stage.Scene.CreateHero();
        mCrowd = new PlayerCrowd(stage.Scene, Until, PLAYERS);
    }

    public static int Run(int repetitions)
    {
        bool hasDisplay = !string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY"));
        using var run = new CrowdTurnover(isDrawn: hasDisplay);
        int reportInterval = Math.Max(repetitions / REPORTS, 1);
        long start = Stopwatch.GetTimestamp();
        for (int i = 1; i <= repetitions; i++)
        {
            run.mCrowd.AddAndRemovePlayers();
            if (i % reportInterval == 0)
                run.PrintReport(i, Stopwatch.GetElapsedTime(start));
        }
        return 0;
    }

    public void Dispose() => mHost.Dispose();

    private void PrintReport(int repetition, TimeSpan elapsed)
    {
        // The garbage collector finds unused objects of the graphics card, and the next frame releases them.
        GC.Collect();
        GC.WaitForPendingFinalizers();
        mHost.Step();
        Console.WriteLine($"{repetition,5}: {GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB, " +
            $"{GpuResource.AliveCount} objects on the graphics card, " +
            $"{GlobalContext.eventDispatcher.mEvent.HandlerCount} handlers, {elapsed.TotalSeconds:F0} s");
    }

    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}
