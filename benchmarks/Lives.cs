using System.Diagnostics;
using Engine;
using Kestrun.Tests;
using Kestrun.Tests.Entities;
using Kestrun.Tests.Util;

namespace Kestrun.Benchmarks;

/// <summary>
/// A hundred players come, dress, mount, are struck and go, again and again. What is held afterwards must stay level:
/// dotnet run -c Release --project benchmarks -- lives 1000. With a display they are also drawn.
/// </summary>
internal sealed class Lives : IDisposable
{
    private const int PLAYERS = 100, REPORTS = 10;

    private readonly Host mHost;
    private readonly PlayerCrowd mCompany;

    private Lives(bool isDrawn)
    {
        mHost = new Host(new() { PackagePath = Stage.Package, Window = isDrawn, Width = 320, Height = 180 });
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*");
        Ground.Create(20);
        WindowHelper.InitSceen();
        GlobalContext.luaManager = null!;
        if (isDrawn)
            new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform.Position = new(0, 2, -20);
        (GlobalContext.loginManager.playerInfo.entityId, GlobalContext.loginManager.playerInfo.prof) = (1, 1);
        stage.Scene.CreateHero();
        mCompany = new PlayerCrowd(stage.Scene, Until, PLAYERS);
    }

    public static int Run(int times)
    {
        using var run = new Lives(Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 });
        long start = Stopwatch.GetTimestamp();
        for (int time = 1; time <= times; time++)
        {
            run.mCompany.AddAndRemovePlayers();
            if (time % Math.Max(times / REPORTS, 1) != 0)
                continue;
            // What the collector finds, the next frame gives back.
            GC.Collect();
            GC.WaitForPendingFinalizers();
            run.mHost.Step();
            Console.WriteLine($"{time,5}: {GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB, " +
                $"{GpuResource.AliveCount} objects on the graphics card, " +
                $"{GlobalContext.eventDispatcher.mEvent.HandlerCount} handlers, " +
                $"{Stopwatch.GetElapsedTime(start).TotalSeconds:F0} s");
        }
        return 0;
    }

    public void Dispose() => mHost.Dispose();

    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}
