/*
 * Keeps one particle system close to its limit and measures two costs apart: a whole step of the
 * host, and the collection of what a camera sees into a draw list. The setup must come first,
 * because both measurements use its host and camera. The second one doesn't step the host, so its
 * repetitions work on particles that stand still.
 */
using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// 10,000 particles: a frame in which they move, appear and disappear, and the creation of their vertices for a camera.
/// </summary>
[MemoryDiagnoser]
public class ParticleBenchmarks
{
    private const int PARTICLES = 10_000;

    private readonly DrawList mList = new();
    private Host mHost = null!;
    private Camera mCamera = null!;

    [GlobalSetup]
    public void CreateParticles()
    {
        mHost = new Host(new());
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        mCamera.Transform.Position = new(0, 0, -20);
        var system = new SceneObject("fountain", typeof(ParticleSystem)).GetComponent<ParticleSystem>()!;
        system.SharedMaterial = new Material(Shader.Find("Engine/Particle"));
        system.MaxParticles = PARTICLES;
        // Particles live for at least a second, so this rate alone would keep the system full, and
        // the limit decides their number.
        system.RateOverTime = PARTICLES;
        system.StartLife = new(1, 2);
        system.StartSpeed = new(1, 5);
        system.Gravity = 0.5f;
        system.Drag = 0.2f;
        system.Spin = new(-90, 90);
        system.ColorOverLife = [Color.White, Color.White, Color.Clear];
        system.SizeOverLife = [0, 1, 0.5f];
        for (int i = 0; i < 100; i++)
            mHost.Step();
        // With fewer than 9,500 particles the results would describe a smaller load, so the setup
        // fails instead.
        if (system.ParticleCount < PARTICLES * 0.95)
            throw new InvalidOperationException($"There are only {system.ParticleCount} particles.");
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void Simulate() => mHost.Step();

    [Benchmark]
    public void CreateVertices() => CameraRenderer.MarkAndCollectVisible(mCamera, mCamera.View, mCamera.Projection, mList);
}
