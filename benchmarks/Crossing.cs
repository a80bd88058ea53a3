using System.Diagnostics;
using Engine;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Runs through a valley ten times as wide, and tells for each tenth of the way what its frames took and what there was:
/// dotnet run -c Release --project benchmarks -- crossing
/// </summary>
internal static class Crossing
{
    public static int Run()
    {
        using var host = new Host(new() { PackagePath = Stage.Package });
        var stage = new Stage(isDone =>
        {
            while (!isDone())
                host.Step();
        });
        stage.OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        var valley = new WideValley(stage, () => host.Step(1 / 30f));
        for (int copy = 0; copy < WideValley.COPIES; copy++)
        {
            var frames = new List<double>();
            for (int i = 0; i < WideValley.FRAMES; i++)
            {
                long start = Stopwatch.GetTimestamp();
                valley.Run();
                frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
                valley.LookForHoles();
            }
            frames.Sort();
            Console.WriteLine($"{copy + 1}: {frames[frames.Count / 2]:F2} ms, one in a hundred {frames[^(frames.Count / 100)]:F2} ms, " +
                $"{valley.Shown} things, {GC.GetTotalMemory(true) / 1048576f:F1} MB");
        }
        Console.WriteLine($"The nearest thing that wasn't there yet was {valley.NearestHole:F0} metres away.");
        return 0;
    }
}
