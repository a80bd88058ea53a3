using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>10,000 particles: a frame in which they move, come and go, and what a camera makes of them.</summary>
[MemoryDiagnoser]
public class ParticleBenchmarks
{
    private const int PARTICLES = 10_000;

    private readonly DrawList mList = new();
    private Host mHost = null!;
    private Camera mCamera = null!;

    [GlobalSetup]
    public void Begin()
    {
        mHost = new Host(new());
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        mCamera.Transform.Position = new(0, 0, -20);
        var system = new SceneObject("fountain", typeof(ParticleSystem)).GetComponent<ParticleSystem>()!;
        system.SharedMaterial = new Material(Shader.Find("Engine/Particle"));
        (system.MaxParticles, system.RateOverTime, system.StartLife) = (PARTICLES, PARTICLES, new(1, 2));
        (system.StartSpeed, system.Gravity, system.Drag, system.Spin) = (new(1, 5), 0.5f, 0.2f, new(-90, 90));
        (system.ColorOverLife, system.SizeOverLife) = ([Color.White, Color.White, Color.Clear], [0, 1, 0.5f]);
        for (int i = 0; i < 100; i++)
            mHost.Step();
        if (system.ParticleCount < PARTICLES * 0.95)
            throw new InvalidOperationException($"There are only {system.ParticleCount}.");
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [Benchmark]
    public void Simulate() => mHost.Step();

    [Benchmark]
    public void MakeVertices() => CameraRenderer.FindVisible(mCamera, mCamera.View, mCamera.Projection, mList);
}
