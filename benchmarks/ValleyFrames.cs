using System.Diagnostics;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Draws the valley while the camera turns once around a group of entities:
/// dotnet run -c Release --project benchmarks -- pictures 25. The number is that of the entities. It needs a display.
/// </summary>
internal static class ValleyFrames
{
    private const int FRAMES = 120, WARM_UP_FRAMES = 30;
    private const int GROUP_COLUMNS = 5;

    /// <summary>The kinds of entities in the group, and their rows in the tables.</summary>
    private static readonly (int Type, int ConfigId)[] mKinds =
        [(EntityType.Npc, 41), (EntityType.Monster, 22), (EntityType.Monster, 21)];

    public static int Run(int entityCount)
    {
        using var host = new Host(new() { PackagePath = Stage.Package, Window = true });
        var stage = new Stage(Until);
        stage.OpenBundles("*");
        Scenes.Load("valley");
        host.Step();
        ResourceHelper.LoadGoInstance("Scene/Valley/Things/things.prefab");
        WindowHelper.InitSceen();
        GlobalContext.luaManager = null!;
        GlobalContext.loginManager.playerInfo.entityId = 1;
        stage.Scene.DoChangeAfter();
        stage.Scene.CreateHero();
        long[] ids = [.. Enumerable.Range(0, entityCount).Select(CreateEntity)];
        Until(() => ids.All(id => stage.Scene.GetObjectById<BaseEntity>(id) is { isActive: true }));

        var centre = new Vector3(-5, 1, 15);
        Transform camera = Camera.Main!.Transform;
        var frames = new List<double>();
        TimeSpan startCpuTime = default;
        for (int i = -WARM_UP_FRAMES; i < FRAMES; i++)
        {
            if (i == 0)
                startCpuTime = Environment.CpuUsage.TotalTime;
            (float x, float z) = MathF.SinCos(i * 2 * MathF.PI / FRAMES);
            camera.Position = centre + new Vector3(x * 8, 4, z * 8);
            camera.LookAt(centre);
            long start = Stopwatch.GetTimestamp();
            host.Step();
            if (i >= 0)
                frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
        }
        TimeSpan cpuTime = Environment.CpuUsage.TotalTime - startCpuTime;
        frames.Sort();
        Console.WriteLine($"frames of {frames[FRAMES / 2]:F1} ms, one in twenty takes {frames[^(FRAMES / 20)]:F1} ms or more, " +
            $"{cpuTime.TotalMilliseconds / FRAMES:F0} ms of all cores together, {Graphics.DrawCalls} draw calls");
        return 0;

        void Until(Func<bool> isDone)
        {
            while (!isDone())
                host.Step();
        }
    }

    /// <summary>Creates an entity at its position in the rows of the group.</summary>
    private static long CreateEntity(int index)
    {
        (int type, int configId) = mKinds[index % mKinds.Length];
        int column = index % GROUP_COLUMNS, row = index / GROUP_COLUMNS;
        var position = new Vector3(-5 + (column - 2) * 1.8f, 0, 19 - row * 2.2f);
        return SceneHelper.CreateEntity(type, configId, CommonHelper.GetGroundPosition(position, 20), null, false, "");
    }
}
