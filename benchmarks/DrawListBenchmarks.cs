/*
 * Measures one pass of a camera over a grid of single-triangle objects, which fills a draw list
 * that is reused between passes. The objects are built once. Before each iteration they all get a
 * new height, outside the measured time, so the pass works with changed transforms.
 */
using BenchmarkDotNet.Attributes;
using System.Numerics;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// What drawing costs the processor before the first call reaches the graphics card: a camera looks at 5,000 things that
/// moved, culls them and sorts them into its list.
/// </summary>
[MemoryDiagnoser]
public class DrawListBenchmarks
{
    private const int COUNT = 5_000;

    private readonly DrawList mList = new();
    private readonly Transform[] mThings = new Transform[COUNT];
    private Host mHost = null!;
    private Camera mCamera = null!;
    private float mTime;

    [GlobalSetup]
    public void Build()
    {
        mHost = new Host(new HostOptions());
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        Mesh[] meshes = [.. Enumerable.Range(0, 40).Select(_ => Triangle())];
        // Materials 8 and 9 get queue 3000, so a fifth of the things, 1,000, use it. As 10 divides
        // 40, a mesh always meets the same material: things 13 and 53 both have mesh 13 and
        // material 3.
        Material[] materials = [.. Enumerable.Range(0, 10).Select(i => new Material(Shader.Find("Engine/Lit")) { Queue = i < 8 ? -1 : 3000 })];
        for (int i = 0; i < COUNT; i++)
        {
            var thing = new SceneObject("thing", typeof(MeshRenderer));
            var renderer = thing.GetComponent<MeshRenderer>()!;
            renderer.Mesh = meshes[i % meshes.Length];
            renderer.SharedMaterial = materials[i % materials.Length];
            mThings[i] = thing.Transform;
        }
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [IterationSetup]
    public void Move()
    {
        mTime += 0.03f;
        // Lays out 50 rows of 100 by integer division, each thing swaying by up to 1 in height:
        // thing 4321 gets x = -29 and y = 18 plus its sine.
        for (int i = 0; i < COUNT; i++)
            mThings[i].LocalPosition = new Vector3(i % 100 - 50, i / 100 - 25 + MathF.Sin(mTime + i), 60);
    }

    [Benchmark]
    public int Look()
    {
        CameraRenderer.Look(mCamera, mCamera.View, mCamera.Projection, mList);
        return mList.Count;
    }

    private static Mesh Triangle()
    {
        var mesh = new Mesh { Positions = [Vector3.Zero, Vector3.UnitY, Vector3.UnitX] };
        mesh.SetTriangles(0, [0, 1, 2]);
        return mesh;
    }
}
