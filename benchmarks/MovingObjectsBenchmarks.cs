using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of 5,000 moving objects, without a window. It calls their hooks and updates their transforms. The second
/// benchmark also finds the objects that a camera sees, and sorts them for drawing. Neither may allocate.
/// </summary>
[MemoryDiagnoser]
public class MovingObjectsBenchmarks
{
    private const int OBJECTS = 5_000;
    /// <summary>The number of objects in each row, one metre apart.</summary>
    private const int ROW_LENGTH = 71;

    private readonly DrawList mList = new();
    private Host mHost = null!;

    [GlobalSetup]
    public void CreateObjects()
    {
        mHost = new Host(new());
        Transform camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform;
        camera.Position = new(ROW_LENGTH / 2f, 40, -30);
        camera.LookAt(new(ROW_LENGTH / 2f, 0, ROW_LENGTH / 2f));

        var mesh = new Mesh { Positions = [Vector3.Zero, Vector3.UnitY, Vector3.UnitX] };
        mesh.SetTriangles(0, [0, 1, 2]);
        Material[] materials = [.. Enumerable.Range(0, 10).Select(_ => new Material(Shader.Find("Engine/Lit")))];
        for (int i = 0; i < OBJECTS; i++)
        {
            var sceneObject = new SceneObject("mover", typeof(MeshRenderer), typeof(Mover));
            sceneObject.Transform.Position = new(i % ROW_LENGTH, 0, i / ROW_LENGTH);
            var renderer = sceneObject.GetComponent<MeshRenderer>()!;
            renderer.Mesh = mesh;
            renderer.SharedMaterial = materials[i % materials.Length];
        }
        mHost.Step();
        int visible = SceneTree.Roots.Count(root => root.GetComponent<MeshRenderer>().OrNull() is { IsVisible: true });
        if (visible < OBJECTS / 2)
            throw new InvalidOperationException($"Only {visible} objects are in view.");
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
        CameraRenderer.MarkAndCollectVisible(camera, camera.View, camera.Projection, mList);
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
