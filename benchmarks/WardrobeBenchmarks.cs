using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>What a hero costs who changes a part: all that he wears becomes one mesh again.</summary>
[MemoryDiagnoser]
public class WardrobeBenchmarks
{
    private readonly Mesh mWhole = new();
    private Host mHost = null!;
    private CombineEntry[] mWorn = [];

    [GlobalSetup]
    public void Dress()
    {
        mHost = new Host(new());
        var parts = new List<SkinnedMeshRenderer>();
        ModelBenchmarks.Read("Prefab/Role/Dancer/dancer.glb").Instantiate().GetInChildren(parts);
        mWorn = [.. parts.Select(part => new CombineEntry(part.Mesh!, 0, default))];
        Combine();
        if (mWhole.SubmeshCount != parts.Count || mWhole.VertexCount < 1000)
            throw new InvalidOperationException("The dancer isn't whole.");
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [Benchmark]
    public void Combine() => mWhole.Combine(mWorn, mergeSubmeshes: false, useTransforms: false);
}
