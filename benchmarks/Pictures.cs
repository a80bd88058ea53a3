/*
 * Sets up the valley with a hero and a crowd, waits until the crowd is active, then moves the
 * camera around it and times each step of the host. It prints the median and the slow frames, the
 * processor time and the draw calls.
 */
using System.Diagnostics;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Draws the valley, with as many beings in its middle as one wants, for a camera that goes once around them:
/// dotnet run -c Release --project benchmarks -- pictures 25. It needs a display.
/// </summary>
internal static class Pictures
{
    private const int FRAMES = 120, WARM_UP = 30;

    private static readonly (int Type, int Row)[] mKinds =
        [(EntityType.Npc, 41), (EntityType.Monster, 22), (EntityType.Monster, 21)];

    public static int Run(int crowd)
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
        long[] ids = [.. Enumerable.Range(0, crowd).Select(Announce)];
        // Beings that become active later would make the first measured frames cheaper. An empty
        // crowd passes at once.
        Until(() => ids.All(id => stage.Scene.GetObjectById<BaseEntity>(id) is { isActive: true }));

        Transform eye = Camera.Main!.Transform;
        var frames = new List<double>();
        TimeSpan before = default;
        // Frames with a negative index move the camera as well but aren't recorded. The processor
        // time is counted from frame 0.
        for (int i = -WARM_UP; i < FRAMES; i++)
        {
            if (i == 0)
                before = Environment.CpuUsage.TotalTime;
            (float x, float z) = MathF.SinCos(i * 2 * MathF.PI / FRAMES);
            var middle = new Vector3(-5, 1, 15);
            // The circle has a radius of 8 metres, 4 metres above the middle: frame 0 is at (-5,
            // 5, 23), frame 30 at (3, 5, 15).
            eye.Position = middle + new Vector3(x * 8, 4, z * 8);
            eye.LookAt(middle);
            long start = Stopwatch.GetTimestamp();
            host.Step();
            if (i >= 0)
                frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
        }
        TimeSpan worked = Environment.CpuUsage.TotalTime - before;
        frames.Sort();
        // After sorting, index 60 is the median, and the sixth value from the end is reached by 6
        // of 120 frames.
        Console.WriteLine($"{frames[FRAMES / 2]:F1} ms a frame, one in twenty {frames[^(FRAMES / 20)]:F1} ms, " +
            $"{worked.TotalMilliseconds / FRAMES:F0} ms of all cores together, {Graphics.DrawCalls} draw calls");
        return 0;

        void Until(Func<bool> isDone)
        {
            while (!isDone())
                host.Step();
        }
    }

    private static long Announce(int place)
    {
        (int type, int row) = mKinds[place % mKinds.Length];
        // Rows of five, 1.8 metres apart, with 2.2 metres between rows. The division of integers
        // gives the row: place 7 is in the middle of the second one, at x = -5 and z = 16.8.
        var at = new Vector3(-5 + (place % 5 - 2) * 1.8f, 0, 19 - place / 5 * 2.2f);
        return SceneHelper.CreateEntity(type, row, CommonHelper.GetGroundPosition(at, 20), null, false, "");
    }
}
