using System.Diagnostics;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Comes into a scene out of packed bundles as a player does, and tells which frames took longest:
/// dotnet run -c Release --project benchmarks -- opening out/game/bundles valley
/// </summary>
internal static class Opening
{
    private const int FRAMES_AFTER = 60;
    private const int LONGEST = 5;

    public static int Run(string bundles, string scene)
    {
        bool hasWindow = !OperatingSystem.IsLinux() || Environment.GetEnvironmentVariable("DISPLAY") is { Length: > 0 };
        using var host = new Host(new() { Window = hasWindow });
        GameLayers.Define();
        foreach (string file in Directory.EnumerateFiles(bundles))
            if (!Path.GetFileName(file).StartsWith('.'))
                Bundle.Open(file);
        // By then the windows of the login were open, and drawn.
        Shader.Find("Engine/UI");
        foreach (Bundle bundle in Bundle.AllOpen)
            if (bundle.Name.StartsWith("resources_ui", StringComparison.Ordinal))
                bundle.ReadAll<Template>();
        host.Step();

        AsyncRequest? reading = Scenes.Prepare(scene);
        Run(host, "Reading", () => reading is null or { IsDone: true });
        Scenes.Load(scene);
        int last = Time.Frame + FRAMES_AFTER;
        Run(host, "Opening", () => Time.Frame >= last);
        return 0;
    }

    private static void Run(Host host, string what, Func<bool> isDone)
    {
        var frames = new List<double>();
        while (!isDone())
        {
            long start = Stopwatch.GetTimestamp();
            host.Step();
            frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            Thread.Sleep(5);
        }
        string longest = string.Join(", ", frames.OrderDescending().Take(LONGEST).Select(time => $"{time:F1}"));
        Console.WriteLine($"{what}: {frames.Count} frames, the longest took {longest} ms.");
    }
}
