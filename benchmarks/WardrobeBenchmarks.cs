/*
 * Times how long it takes to combine the skinned parts of one model into a mesh that is reused for
 * each run. The setup reads the parts beforehand, so loading isn't measured.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>Combines the parts of an avatar into one mesh, as the client does when the avatar changes clothes.</summary>
[MemoryDiagnoser]
public class WardrobeBenchmarks
{
    private readonly Mesh mCombinedMesh = new();
    private Host mHost = null!;
    private CombineEntry[] mParts = [];

    [GlobalSetup]
    public void ReadParts()
    {
        mHost = new Host(new());
        var parts = new List<SkinnedMeshRenderer>();
        ModelBenchmarks.Read("Prefab/Role/Dancer/dancer.glb").Instantiate().GetInChildren(parts);
        mParts = [.. parts.Select(part => new CombineEntry(part.Mesh!, 0, default))];
        // Runs the measured method once to check its result: as submeshes aren't merged, there
        // must be one for each part.
        Combine();
        if (mCombinedMesh.SubmeshCount != parts.Count || mCombinedMesh.VertexCount < 1000)
            throw new InvalidOperationException("The combined mesh is incomplete.");
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void Combine() => mCombinedMesh.Combine(mParts, mergeSubmeshes: false, useTransforms: false);
}
