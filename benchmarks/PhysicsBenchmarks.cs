/*
 * Scatters colliders over a square and measures rays through a scene at rest, rays that each
 * follow a small move of a collider, and capsule sweeps. The setup prepares the colliders and rays
 * in arrays, so that the measured loops spend no time on choosing them.
 */
using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>Queries in a scene with 1,000 colliders of all kinds on 100 × 100 metres.</summary>
[MemoryDiagnoser]
public class PhysicsBenchmarks
{
    private const int COLLIDERS = 1000;
    private const int QUERIES = 1000;
    private const int SIZE = 100;

    /// <summary>
    /// The fixed seed gives the same scene and rays in every run, which keeps results comparable.
    /// </summary>
    private readonly Random mRandom = new(1);
    private readonly List<RayHit> mHits = [];
    private readonly Ray[] mRays = new Ray[QUERIES];
    private readonly Transform[] mColliders = new Transform[COLLIDERS];
    private Host mHost = null!;

    [GlobalSetup]
    public void CreateColliders()
    {
        mHost = new Host(new());
        Type[] kinds = [typeof(BoxCollider), typeof(SphereCollider), typeof(CapsuleCollider)];
        // The kinds alternate, which makes 334 boxes, 333 spheres and 333 capsules.
        for (int i = 0; i < COLLIDERS; i++)
        {
            mColliders[i] = new SceneObject("collider", kinds[i % kinds.Length]).Transform;
            mColliders[i].Position = GetRandomPosition(height: 0.5f);
            mColliders[i].EulerAngles = new(0, mRandom.Next(360), 0);
        }
        for (int i = 0; i < QUERIES; i++)
        {
            // Each ray leads from the usual position of a camera to the ground.
            Vector3 ground = GetRandomPosition(height: 0);
            // The ground point is about 19.2 metres away, the root of 12² + 15², well within the
            // 100 metres of the casts.
            Vector3 camera = ground + new Vector3(0, 12, -15);
            mRays[i] = new(camera, Vector3.Normalize(ground - camera));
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

    /// <summary>A collider moves before each ray is cast.</summary>
    [Benchmark(OperationsPerInvoke = QUERIES)]
    public void MoveAndCastRay()
    {
        for (int i = 0; i < QUERIES; i++)
        {
            // The index selects both a collider and a ray, so there must be at least as many
            // colliders as queries.
            mColliders[i].Position += new Vector3(0, i % 2 == 0 ? 0.001f : -0.001f, 0);
            Physics.RaycastAll(mRays[i], mHits, 100);
        }
    }

    /// <summary>
    /// The loop runs once for each collider, so the time per operation is only right while
    /// COLLIDERS equals QUERIES.
    /// </summary>
    [Benchmark(OperationsPerInvoke = QUERIES)]
    public void SweepCapsule()
    {
        foreach (Transform collider in mColliders)
        {
            Vector3 position = collider.Position;
            Physics.CapsuleSweepAll(position, position + Vector3.UnitY, 0.5f, Vector3.UnitX, 0.3f);
        }
    }

    private Vector3 GetRandomPosition(float height) => new(mRandom.NextSingle() * SIZE, height, mRandom.NextSingle() * SIZE);
}
