using System.Diagnostics;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Opens a scene from packed bundles, as the game does, and prints the longest frames:
/// dotnet run -c Release --project benchmarks -- opening out/game/bundles valley
/// </summary>
internal static class SceneOpening
{
    private const int FRAMES_AFTER_OPENING = 60;
    private const int PRINTED_FRAMES = 5;

    public static int Run(string bundles, string scene)
    {
        bool hasWindow = !OperatingSystem.IsLinux() || !string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY"));
        using var host = new Host(new() { Window = hasWindow });
        GameLayers.Define();
        foreach (string file in Directory.EnumerateFiles(bundles))
            if (!Path.GetFileName(file).StartsWith('.'))
                Bundle.Open(file);
        // In the game, the login windows have already been opened and drawn before.
        Shader.Find("Engine/UI");
        foreach (Bundle bundle in Bundle.AllOpen)
            if (bundle.Name.StartsWith("resources_ui", StringComparison.Ordinal))
                bundle.ReadAll<Template>();
        host.Step();

        AsyncRequest? request = Scenes.Prepare(scene);
        MeasureFrames(host, "Reading", () => request is null || request.IsDone);
        Scenes.Load(scene);
        int lastFrame = Time.Frame + FRAMES_AFTER_OPENING;
        MeasureFrames(host, "Opening", () => Time.Frame >= lastFrame);
        return 0;
    }

    private static void MeasureFrames(Host host, string title, Func<bool> isDone)
    {
        var frames = new List<double>();
        while (!isDone())
        {
            long start = Stopwatch.GetTimestamp();
            host.Step();
            frames.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
            Thread.Sleep(5);
        }
        string longest = string.Join(", ", frames.OrderDescending().Take(PRINTED_FRAMES).Select(time => $"{time:F1}"));
        Console.WriteLine($"{title}: {frames.Count} frames, the longest took {longest} ms.");
    }
}
