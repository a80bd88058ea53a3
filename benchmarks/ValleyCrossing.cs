using System.Diagnostics;
using Engine;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Lets the hero run through a valley that is ten times as wide as usual: dotnet run -c Release --project benchmarks -- crossing.
/// After each tenth of the way it prints the time of the frames, the number of visible objects and the used memory.
/// </summary>
internal static class ValleyCrossing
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
            for (int i = 0; i < WideValley.FRAMES_PER_COPY; i++)
            {
                long start = Stopwatch.GetTimestamp();
                valley.MoveCamera();
                frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
                valley.CheckMissingObjects();
            }
            frames.Sort();
            double median = frames[frames.Count / 2], slowestHundredth = frames[^(frames.Count / 100)];
            float megabytes = GC.GetTotalMemory(forceFullCollection: true) / 1048576f;
            Console.WriteLine($"{copy + 1}: frames of {median:F2} ms, one in a hundred takes {slowestHundredth:F2} ms or more, " +
                $"{valley.ShownObjectCount} objects, {megabytes:F1} MB");
        }
        Console.WriteLine($"The nearest object that was still missing was {valley.NearestMissingDistance:F0} metres away.");
        return 0;
    }
}
