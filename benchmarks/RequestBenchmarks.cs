/*
 * Times how long the host takes until a number of requests for one model, all started in the same
 * frame, are done. The setup writes a bundle with just that model to a temporary file; each run
 * opens it, starts the requests, steps the host and closes the bundle again.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Many requests for the same model in one frame, as if a crowd of players appeared. The requests share the work.
/// </summary>
[MemoryDiagnoser]
public class RequestBenchmarks
{
    private const string MODEL = Bundle.RESOURCES_ROOT + "Prefab/Role/Dancer/dancer.glb";

    private readonly string mFile = Path.GetTempFileName();
    private Host mHost = null!;

    [Params(1, 50)]
    public int Requests { get; set; }

    [GlobalSetup]
    public void WriteBundle()
    {
        mHost = new Host(new());
        byte[] model = File.ReadAllBytes(Path.Combine(SampleContent.Folder, "resources/Prefab/Role/Dancer/dancer.glb"));
        BundleWriter.Write(mFile, new BundleInfo { Name = "role", Assets = { [MODEL] = [] } }, [(MODEL, model)]);
    }

    [GlobalCleanup]
    public void Dispose()
    {
        mHost.Dispose();
        File.Delete(mFile);
    }

    [Benchmark]
    public int LoadModel()
    {
        Bundle bundle = Bundle.Open(mFile)!;
        AssetRequest[] requests = [.. Enumerable.Range(0, Requests).Select(_ => bundle.ReadAsync(MODEL))];
        int frames = 0;
        // The check comes before the first step, so requests that are already done give 0 frames.
        while (!Array.TrueForAll(requests, request => request.IsDone))
        {
            mHost.Step();
            frames++;
        }
        bundle.Close(withObjects: true);
        return frames;
    }
}
