using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>Queries against 1,000 colliders of all kinds on a field of 100 × 100 metres.</summary>
[MemoryDiagnoser]
public class PhysicsBenchmarks
{
    private const int COLLIDERS = 1000;
    private const int QUERIES = 1000;
    private const int SIZE = 100;

    private readonly Random mRandom = new(1);
    private readonly List<RayHit> mHits = [];
    private readonly Ray[] mRays = new Ray[QUERIES];
    private readonly Transform[] mThings = new Transform[COLLIDERS];
    private Host mHost = null!;

    [GlobalSetup]
    public void FillWorld()
    {
        mHost = new Host(new());
        Type[] kinds = [typeof(BoxCollider), typeof(SphereCollider), typeof(CapsuleCollider)];
        for (int i = 0; i < COLLIDERS; i++)
        {
            mThings[i] = new SceneObject("thing", kinds[i % kinds.Length]).Transform;
            mThings[i].Position = Place(0.5f);
            mThings[i].EulerAngles = new(0, mRandom.Next(360), 0);
        }
        for (int i = 0; i < QUERIES; i++)
        {
            // From a camera to the ground.
            Vector3 ground = Place(0), eye = ground + new Vector3(0, 12, -15);
            mRays[i] = new(eye, Vector3.Normalize(ground - eye));
        }
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark(OperationsPerInvoke = QUERIES)]
    public void CastRay()
    {
        foreach (Ray ray in mRays)
            Physics.RaycastAll(ray, mHits, 100);
    }

    /// <summary>Something moves before each ray.</summary>
    [Benchmark(OperationsPerInvoke = QUERIES)]
    public void MoveAndCastRay()
    {
        for (int i = 0; i < QUERIES; i++)
        {
            mThings[i].Position += new Vector3(0, i % 2 == 0 ? 0.001f : -0.001f, 0);
            Physics.RaycastAll(mRays[i], mHits, 100);
        }
    }

    [Benchmark(OperationsPerInvoke = QUERIES)]
    public void SweepCapsule()
    {
        foreach (Transform thing in mThings)
        {
            Vector3 place = thing.Position;
            Physics.CapsuleSweepAll(place, place + Vector3.UnitY, 0.5f, Vector3.UnitX, 0.3f);
        }
    }

    private Vector3 Place(float height) => new(mRandom.NextSingle() * SIZE, height, mRandom.NextSingle() * SIZE);
}
