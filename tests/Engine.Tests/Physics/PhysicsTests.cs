using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

public sealed class PhysicsTests : WorldTest
{
    [Fact]
    public void Rays_meet_what_they_meet_step_by_step_also_after_moves_without_a_frame()
    {
        var random = new Random(3);
        Collider[] all = [.. Enumerable.Range(0, 150).Select(_ => AddRandom(random))];
        int hits = 0;
        for (int i = 0; i < 400; i++)
        {
            all[i % all.Length].Transform.Position = Place(random);
            Vector3 origin = Place(random);
            var ray = new Ray(origin, Vector3.Normalize(Place(random) / 2 - origin));
            float distance = 5 + random.NextSingle() * 15;
            (Collider Collider, float Distance)[] expected = [.. all
                .Select(collider => (collider, MarchedRays.Cast(collider, ray, distance)))
                .Where(hit => hit.Item2 is not null)
                .Select(hit => (hit.collider, hit.Item2!.Value)).OrderBy(hit => hit.Value)];
            RayHit[] found = Physics.RaycastAll(ray, distance);
            Assert.Equal(expected.Select(hit => hit.Collider.InstanceId), found.Select(hit => hit.Collider.InstanceId));
            Assert.Equal(found.Length > 0, Physics.Raycast(ray, out RayHit first, distance));
            Assert.Equal(found.Length > 0 ? first.Distance : float.PositiveInfinity, Physics.Reach(ray, distance));
            if (found.Length > 0)
                Assert.Equal(found[0], first);
            foreach ((RayHit hit, float at) in found.Zip(expected, (hit, other) => (hit, other.Distance)))
            {
                Assert.Equal(at, hit.Distance, 0.01f);
                Assert.True(Vector3.Dot(hit.Normal, ray.Direction) <= 0.001f);
                Assert.Equal(0, MarchedRays.DistanceTo(hit.Collider, hit.Point), 0.001f);
                Assert.Equal(0.1f, MarchedRays.DistanceTo(hit.Collider, hit.Point + hit.Normal * 0.1f), 0.001f);
                hits++;
            }
        }
        Assert.True(hits > 300, $"only {hits}");
    }

    [Fact]
    public void What_moved_and_went_is_forgotten_without_a_query()
    {
        Step();
        WeakReference[] gone = [.. Enumerable.Range(0, 10).Select(_ => AddAndDestroy())];
        Step();
        GC.Collect();
        Assert.DoesNotContain(gone, reference => reference.IsAlive);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference AddAndDestroy()
        {
            var thing = new SceneObject("thing", typeof(SphereCollider));
            thing.Transform.Position = Vector3.One;
            EngineObject.Destroy(thing);
            return new(thing);
        }
    }

    [Fact]
    public void Overlaps_agree_with_distances()
    {
        var random = new Random(4);
        Collider[] all = [.. Enumerable.Range(0, 150).Select(_ => AddRandom(random))];
        for (int i = 0; i < 100; i++)
        {
            Vector3 place = Place(random);
            float radius = random.NextSingle() * 3;
            Assert.Equal(
                all.Where(near => MarchedRays.DistanceTo(near, place) < radius).Select(near => near.InstanceId),
                Around(place, radius).Select(hit => hit.Collider.InstanceId));
        }
    }

    [Fact]
    public void A_sweep_tells_contacts_in_order_and_overlaps_without_a_point()
    {
        Collider far = Add<BoxCollider>(new(0, 0, 8)), near = Add<CapsuleCollider>(new(0, 0, 4));
        Collider start = Add<SphereCollider>(new(0.5f, 0, 0)), twin = Add<CapsuleCollider>(new(0, 0, 4));
        Add<BoxCollider>(new(3, 0, 4));
        RayHit[] hits = Sweep(10);
        Assert.Equal([start, near, twin, far], hits.Select(hit => hit.Collider));
        Assert.Equal((Vector3.Zero, 0), (hits[0].Point, hits[0].Distance));
        Assert.Equal(3, hits[1].Distance, 1e-3f);
        Assert.Equal(3.5f, hits[1].Point.Z, 1e-3f);
        Assert.Equal(-1, hits[1].Normal.Z, 1e-3f);
        Assert.Equal(7, hits[3].Distance, 1e-3f);
        Assert.Equal(3, Sweep(6.9f).Length);

        static RayHit[] Sweep(float distance) =>
            Physics.CapsuleSweepAll(new(0, -0.5f, 0), new(0, 0.5f, 0), 0.5f, Vector3.UnitZ * 7, distance);
    }

    [Fact]
    public void Only_active_enabled_colliders_of_the_layers_are_found()
    {
        Collider collider = Add<SphereCollider>(default);
        collider.SceneObject.Layer = 9;
        Assert.Single(Around(default, 1, 1 << 9));
        Assert.Empty(Around(default, 1, ~(1 << 9)));
        collider.Enabled = false;
        Assert.Empty(Around(default, 1));
        collider.Enabled = true;
        collider.SceneObject.SetActive(false);
        Assert.Empty(Around(default, 1));
        collider.SceneObject.SetActive(true);
        Assert.Single(Around(default, 1));
        EngineObject.Destroy(collider.SceneObject);
        Assert.Empty(Around(default, 1));
    }

    [Fact]
    public void Shapes_follow_scale_and_turn()
    {
        var box = Add<BoxCollider>(new(1, 2, 3));
        box.Transform.LocalScale = new(2, 4, 6);
        box.Transform.EulerAngles = new(0, 90, 0);
        box.Center = new(1, 0, 0);
        AssertBounds(new(new(1, 2, 1), new(3, 2, 1)), box.Bounds);
        var capsule = Add<CapsuleCollider>(default);
        capsule.Transform.LocalScale = new(2, 3, 1);
        capsule.Transform.EulerAngles = new(0, 0, 90);
        AssertBounds(new(default, new(3, 1, 1)), capsule.Bounds);
        capsule.Height = 0;
        AssertBounds(new(default, Vector3.One), capsule.Bounds);
        var sphere = Add<SphereCollider>(default);
        sphere.Transform.LocalScale = new(1, -3, 2);
        AssertBounds(new(default, new(1.5f)), sphere.Bounds);

        static void AssertBounds(Bounds expected, Bounds actual)
        {
            Assert.True(Vector3.Distance(expected.Center, actual.Center) < 1e-5f, $"{actual}");
            Assert.True(Vector3.Distance(expected.Extents, actual.Extents) < 1e-5f, $"{actual}");
        }
    }

    [Fact]
    public void A_mesh_is_met_from_its_front()
    {
        var mesh = new Mesh { Positions = [new(-1, 0, -1), new(-1, 0, 1), new(1, 0, 1), new(1, 0, -1)] };
        mesh.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        var floor = Add<MeshCollider>(new(0, 1, 0));
        floor.Mesh = mesh;
        floor.Transform.LocalScale = new(3, 1, 3);
        Assert.True(Physics.Raycast(new(new(2.5f, 5, -2.5f), -Vector3.UnitY), out RayHit hit));
        Assert.Equal((new(2.5f, 1, -2.5f), Vector3.UnitY, 4), (hit.Point, hit.Normal, hit.Distance));
        Assert.False(Physics.Raycast(new(new(2.5f, -5, -2.5f), Vector3.UnitY), out _));
        Assert.False(Physics.Raycast(new(new(3.5f, 5, -2.5f), -Vector3.UnitY), out _));

        Assert.Single(Around(new(0, 1.5f, 0), 0.6f));
        Assert.Empty(Around(new(0, 1.5f, 0), 0.4f));
        RayHit swept = Assert.Single(Physics.CapsuleSweepAll(new(0, 4, 0), new(0, 6, 0), 0.5f, -Vector3.UnitY));
        Assert.Equal(2.5f, swept.Distance, 1e-3f);
        Assert.Equal(1, swept.Normal.Y, 1e-3f);
    }

    [Fact]
    public void No_ray_falls_through_where_triangles_meet()
    {
        const int SIDE = 24;
        const float CELL = 0.7f;
        var random = new Random(5);
        var places = new Vector3[SIDE * SIDE];
        for (int i = 0; i < places.Length; i++)
            places[i] = new((i / SIDE - 9) * CELL, random.NextSingle(), (i % SIDE - 13) * CELL);
        var triangles = new List<int>();
        for (int i = 0; i < SIDE - 1; i++)
            for (int j = 0, a = i * SIDE; j < SIDE - 1; j++, a++)
                triangles.AddRange([a, a + 1, a + SIDE + 1, a, a + SIDE + 1, a + SIDE]);
        var mesh = new Mesh { Positions = places };
        mesh.SetTriangles(0, [.. triangles]);
        Add<MeshCollider>(default).Mesh = mesh;

        // On corners, and along edges in all three directions.
        for (int i = 1; i < SIDE - 2; i++)
        {
            for (int j = 1; j < SIDE - 2; j++)
            {
                Vector3 corner = places[i * SIDE + j];
                foreach (int next in (int[])[i * SIDE + j, i * SIDE + j + 1, (i + 1) * SIDE + j, (i + 1) * SIDE + j + 1])
                {
                    Vector3 place = Vector3.Lerp(corner, places[next], random.NextSingle());
                    Assert.True(Physics.Raycast(new(place with { Y = 30 }, -Vector3.UnitY), out _), $"{place}");
                }
            }
        }
    }

    [Fact]
    public void A_ray_into_a_list_allocates_nothing()
    {
        var random = new Random(3);
        Collider[] all = [.. Enumerable.Range(0, 100).Select(_ => AddRandom(random))];
        var hits = new List<RayHit>();
        int i = 0;
        Allocations.AssertNone(() =>
        {
            all[i++ % all.Length].Transform.Position += Vector3.UnitX;
            Physics.RaycastAll(new(new(-9, 0, 0), Vector3.UnitX), hits);
            Physics.Raycast(new(new(-9, 0, 0), Vector3.UnitX), out _);
        });
    }

    /// <summary>The colliders that a ball overlaps: it sweeps no way at all.</summary>
    private static RayHit[] Around(Vector3 center, float radius, int layers = -1) =>
        Physics.CapsuleSweepAll(center, center, radius, default, layers: layers);

    private static Vector3 Place(Random random) => new(
        random.NextSingle() * 20 - 10, random.NextSingle() * 20 - 10, random.NextSingle() * 20 - 10);

    private static Collider AddRandom(Random random)
    {
        Collider collider = random.Next(3) switch
        {
            0 => Add<BoxCollider>(default),
            1 => Add<SphereCollider>(default),
            _ => Add<CapsuleCollider>(default),
        };
        if (collider is BoxCollider box)
            box.Size = Vector3.Abs(Place(random)) / 4;
        if (collider is CapsuleCollider capsule)
            (capsule.Axis, capsule.Height) = (random.Next(3), 1 + random.NextSingle() * 3);
        collider.Transform.Position = Place(random);
        collider.Transform.EulerAngles = Place(random) * 30;
        collider.Transform.LocalScale = new(0.5f + random.NextSingle() * 2);
        return collider;
    }

    private static T Add<T>(Vector3 place) where T : Collider
    {
        var thing = new SceneObject(typeof(T).Name);
        thing.Transform.Position = place;
        return thing.AddComponent<T>();
    }
}
