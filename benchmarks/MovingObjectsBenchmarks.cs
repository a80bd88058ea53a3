using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// One frame of 5,000 objects that all move, seen by one camera, without a window: hooks, transforms, culling, and with
/// a window's list of what is to be drawn also sorting. It must allocate nothing.
/// </summary>
[MemoryDiagnoser]
public class MovingObjectsBenchmarks
{
    private const int OBJECTS = 5_000;
    private const int SIDE = 71;

    private readonly DrawList mList = new();
    private Host mHost = null!;

    [GlobalSetup]
    public void FillWorld()
    {
        mHost = new Host(new());
        Transform camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform;
        camera.Position = new(SIDE / 2f, 40, -30);
        camera.LookAt(new(SIDE / 2f, 0, SIDE / 2f));

        var mesh = new Mesh { Positions = [Vector3.Zero, Vector3.UnitY, Vector3.UnitX] };
        mesh.SetTriangles(0, [0, 1, 2]);
        Material[] materials = [.. Enumerable.Range(0, 10).Select(_ => new Material(Shader.Find("Engine/Lit")))];
        for (int i = 0; i < OBJECTS; i++)
        {
            var thing = new SceneObject("mover", typeof(MeshRenderer), typeof(Mover));
            thing.Transform.Position = new(i % SIDE, 0, i / SIDE);
            var renderer = thing.GetComponent<MeshRenderer>()!;
            renderer.Mesh = mesh;
            renderer.SharedMaterial = materials[i % materials.Length];
        }
        mHost.Step();
        int seen = SceneTree.Roots.Count(root => root.GetComponent<MeshRenderer>().OrNull() is { IsVisible: true });
        if (seen < OBJECTS / 2)
            throw new InvalidOperationException($"Only {seen} objects are in view.");
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void Frame() => mHost.Step();

    [Benchmark]
    public void FrameAndDrawList()
    {
        mHost.Step();
        Camera camera = Camera.Main!;
        CameraRenderer.FindVisible(camera, camera.View, camera.Projection, mList);
    }

    private sealed class Mover : Behaviour
    {
        protected internal override void OnFrame()
        {
            Transform.Position += Vector3.UnitY * (0.01f * MathF.Sin((float)Time.ExactNow));
            Transform.Rotate(Vector3.UnitY, 3);
        }
    }
}
