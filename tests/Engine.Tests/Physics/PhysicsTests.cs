/*
 * Checks the queries of Physics, which are rays, capsule sweeps and overlaps, and the bounds of
 * the colliders. For random scenes, the expected hits come from SimpleRayCaster, which is asked
 * about each collider in turn; the other tests use a few colliders whose results can be worked out
 * by hand. The helpers at the end create the colliders and wrap the queries. Queries follow
 * changes of colliders without a Step in between, so they must take moved, disabled and destroyed
 * ones into account at once.
 */
using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

public sealed class PhysicsTests : WorldTest
{
    [Fact]
    public void Rays_hit_the_same_colliders_as_a_simple_search_even_if_these_have_just_moved()
    {
        var random = new Random(3);
        Collider[] colliders = AddRandomColliders(150, random);
        int hitCount = 0;
        for (int i = 0; i < 400; i++)
        {
            // One collider jumps to another place just before each query, so a search structure
            // that still has its old place would give wrong hits.
            colliders[i % colliders.Length].Transform.Position = GetRandomPoint(random);
            Vector3 origin = GetRandomPoint(random);
            // Targets are within 5 metres of the centre on each axis, so that the rays lead
            // through the crowd rather than past it.
            Vector3 target = GetRandomPoint(random) / 2;
            var ray = new Ray(origin, Vector3.Normalize(target - origin));
            float maxDistance = 5 + random.NextSingle() * 15;

            (Collider Collider, float Distance)[] expected = CastSimpleRay(colliders, ray, maxDistance);
            RayHit[] hits = Physics.RaycastAll(ray, maxDistance);

            // Both lists are ordered by distance, so this checks the order as well as the set of
            // hits.
            Assert.Equal(expected.Select(hit => hit.Collider.InstanceId), hits.Select(hit => hit.Collider.InstanceId));
            for (int j = 0; j < hits.Length; j++)
            {
                Assert.Equal(expected[j].Distance, hits[j].Distance, 0.01f);
                AssertIsOnSurface(hits[j], ray);
            }
            AssertFirstHit(hits, ray, maxDistance);
            hitCount += hits.Length;
        }
        // Without this, the comparisons would also succeed if nearly all rays met nothing.
        Assert.True(hitCount > 300, $"Only {hitCount} hits are too few for this test.");

        static void AssertIsOnSurface(RayHit hit, Ray ray)
        {
            // The normal points against the ray, because only the side facing the origin can be
            // hit.
            Assert.True(Vector3.Dot(hit.Normal, ray.Direction) <= 0.001f);
            Assert.Equal(0, SimpleRayCaster.GetDistance(hit.Collider, hit.Point), 0.001f);
            // A step of 0.1 along the normal must lead exactly 0.1 away from the surface. A normal
            // that is tilted or doesn't have the length 1 would fail here.
            Assert.Equal(0.1f, SimpleRayCaster.GetDistance(hit.Collider, hit.Point + hit.Normal * 0.1f), 0.001f);
        }

        static void AssertFirstHit(RayHit[] hits, Ray ray, float maxDistance)
        {
            bool isHit = Physics.Raycast(ray, out RayHit first, maxDistance);
            Assert.Equal(hits.Length > 0, isHit);
            if (isHit)
                Assert.Equal(hits[0], first);
            // Reach returns infinity when nothing is hit, not the maximum distance.
            Assert.Equal(isHit ? first.Distance : float.PositiveInfinity, Physics.Reach(ray, maxDistance));
        }
    }

    [Fact]
    public void Destroyed_colliders_are_not_kept_in_memory_even_without_a_query()
    {
        Step();
        WeakReference[] destroyed = [.. Enumerable.Range(0, 10).Select(_ => AddAndDestroy())];
        // No query follows the destruction, so the end of the frame alone must release the
        // references to the colliders.
        Step();

        GC.Collect();

        Assert.DoesNotContain(destroyed, reference => reference.IsAlive);

        // This is a method of its own, so that no reference remains on the stack of the test.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference AddAndDestroy()
        {
            var sceneObject = new SceneObject("ball", typeof(SphereCollider));
            sceneObject.Transform.Position = Vector3.One;
            EngineObject.Destroy(sceneObject);
            // A weak reference doesn't keep its target alive, so it can tell whether the object
            // has been collected.
            return new(sceneObject);
        }
    }

    [Fact]
    public void A_ball_overlaps_all_colliders_that_are_nearer_than_its_radius()
    {
        var random = new Random(4);
        Collider[] colliders = AddRandomColliders(150, random);
        for (int i = 0; i < 100; i++)
        {
            Vector3 center = GetRandomPoint(random);
            float radius = random.NextSingle() * 3;

            // The expected colliders are in the order of their creation. The hits have this order
            // too, since overlaps all have the distance 0 and older colliders come first among
            // equals.
            IEnumerable<Collider> expected =
                colliders.Where(collider => SimpleRayCaster.GetDistance(collider, center) < radius);
            RayHit[] hits = FindOverlapping(center, radius);

            Assert.Equal(expected.Select(collider => collider.InstanceId), hits.Select(hit => hit.Collider.InstanceId));
        }
    }

    [Fact]
    public void A_sweep_returns_the_nearest_hits_first_and_for_equal_distances_the_oldest_colliders()
    {
        Collider far = AddCollider<BoxCollider>(new(0, 0, 8));
        Collider near = AddCollider<CapsuleCollider>(new(0, 0, 4));
        // This sphere already touches the capsule's volume at the start of the sweep, so it comes
        // first although it is newer than the other two.
        Collider overlapping = AddCollider<SphereCollider>(new(0.5f, 0, 0));
        Collider newerNear = AddCollider<CapsuleCollider>(new(0, 0, 4));
        // This box stands beside the path, 3 metres to the right, and must not be among the hits.
        AddCollider<BoxCollider>(new(3, 0, 4));

        RayHit[] hits = SweepForward(10);

        Assert.Equal([overlapping, near, newerNear, far], hits.Select(hit => hit.Collider));
        // A collider that overlaps at the start has no point of first contact, so the point is
        // zero and so is the distance.
        Assert.Equal(Vector3.Zero, hits[0].Point);
        Assert.Equal(0, hits[0].Distance);

        // The moving capsule and the colliders have a radius of 0.5 metres, so they touch one metre earlier.
        Assert.Equal(4 - 1, hits[1].Distance, 1e-3f);
        // The contact is on the near side of the collider, half a metre before its centre, and its
        // normal points back to the moving capsule.
        Assert.Equal(4 - 0.5f, hits[1].Point.Z, 1e-3f);
        Assert.Equal(-1, hits[1].Normal.Z, 1e-3f);
        Assert.Equal(8 - 1, hits[3].Distance, 1e-3f);

        // This sweep ends just before the farthest collider.
        Assert.Equal(3, SweepForward(6.9f).Length);

        static RayHit[] SweepForward(float distance)
        {
            // The length of this vector must have no effect.
            Vector3 direction = Vector3.UnitZ * 7;
            // The two points are the centres of the round ends. With the radius, the capsule
            // reaches from -1 to 1 on the y axis.
            return Physics.CapsuleSweepAll(new(0, -0.5f, 0), new(0, 0.5f, 0), radius: 0.5f, direction, distance);
        }
    }

    [Fact]
    public void Only_enabled_colliders_of_active_objects_on_the_given_layers_are_found()
    {
        const int LAYER = 9;
        Collider collider = AddCollider<SphereCollider>(default);
        collider.SceneObject.Layer = LAYER;
        // The layers are a bit mask: 1 << 9 has only the bit of layer 9, and its complement has
        // each bit but that one.
        Assert.Single(FindOverlapping(default, radius: 1, layers: 1 << LAYER));
        Assert.Empty(FindOverlapping(default, radius: 1, layers: ~(1 << LAYER)));

        // No Step follows this or the later changes, so each must count for the very next query.
        collider.Enabled = false;
        Assert.Empty(FindOverlapping(default, radius: 1));

        collider.Enabled = true;
        collider.SceneObject.SetActive(false);
        Assert.Empty(FindOverlapping(default, radius: 1));

        collider.SceneObject.SetActive(true);
        Assert.Single(FindOverlapping(default, radius: 1));

        EngineObject.Destroy(collider.SceneObject);
        Assert.Empty(FindOverlapping(default, radius: 1));
    }

    [Fact]
    public void A_box_follows_the_uneven_scale_and_the_rotation_of_its_object()
    {
        var box = AddCollider<BoxCollider>(new(1, 2, 3));
        box.Center = new(1, 0, 0);

        box.Transform.LocalScale = new(2, 4, 6);
        // This turns the x axis to -z, and the z axis to x.
        box.Transform.EulerAngles = new(0, 90, 0);

        // The centre of (1, 0, 0) is scaled to (2, 0, 0) and turned to (0, 0, -2). The sides of 2,
        // 4 and 6 metres become 6, 4 and 2, because the rotation swaps x and z.
        AssertBounds(center: new Vector3(1, 2, 3) - new Vector3(0, 0, 2), size: new(6, 4, 2), box.Bounds);
    }

    [Fact]
    public void A_capsule_stays_round_under_an_uneven_scale()
    {
        var capsule = AddCollider<CapsuleCollider>(default);
        capsule.Height = 2;
        capsule.Radius = 0.5f;

        // The height is scaled by 3, and the radius by 2, which is the larger one of the other two scales. The rotation
        // turns the height to the x axis.
        capsule.Transform.LocalScale = new(2, 3, 1);
        capsule.Transform.EulerAngles = new(0, 0, 90);
        AssertBounds(center: default, size: new(2 * 3, 2, 2), capsule.Bounds);

        // A capsule that is lower than its diameter is a sphere.
        capsule.Height = 0;
        AssertBounds(center: default, size: new(2, 2, 2), capsule.Bounds);
    }

    [Fact]
    public void A_sphere_stays_round_under_an_uneven_scale()
    {
        var sphere = AddCollider<SphereCollider>(default);
        sphere.Radius = 0.5f;

        const float LARGEST_SCALE = 3;
        // The largest scale is negative, so its absolute value must count. A plain maximum would
        // choose 2 and give a diameter of 2 instead of 3.
        sphere.Transform.LocalScale = new(1, -LARGEST_SCALE, 2);

        float diameter = 2 * sphere.Radius * LARGEST_SCALE;
        AssertBounds(center: default, size: new(diameter), sphere.Bounds);
    }

    [Fact]
    public void A_ray_only_hits_the_front_side_of_a_mesh()
    {
        AddFloor(height: 1, size: 6);
        // The floor reaches 3 metres to each side, so this point is above it, near a corner. The
        // ray falls from a height of 5 to 1, which makes 4 metres.
        Vector3 above = new(2.5f, 5, -2.5f);

        Assert.True(Physics.Raycast(new(above, -Vector3.UnitY), out RayHit hit));
        Assert.Equal(above with { Y = 1 }, hit.Point);
        Assert.Equal(Vector3.UnitY, hit.Normal);
        Assert.Equal(4, hit.Distance);

        // From here the ray meets the same place from below, where the triangles show their back
        // side.
        Vector3 below = above with { Y = -5 };
        Assert.False(Physics.Raycast(new(below, Vector3.UnitY), out _));

        Vector3 besideFloor = above with { X = 3.5f };
        Assert.False(Physics.Raycast(new(besideFloor, -Vector3.UnitY), out _));
    }

    [Fact]
    public void A_body_can_overlap_or_hit_a_mesh()
    {
        AddFloor(height: 1, size: 6);

        // The centre of the ball is half a metre above the floor.
        Assert.Single(FindOverlapping(new(0, 1.5f, 0), radius: 0.6f));
        // The distance of 0.5 metres is between the two radii, so only the larger ball reaches the
        // floor.
        Assert.Empty(FindOverlapping(new(0, 1.5f, 0), radius: 0.4f));

        // The lower end of this falling capsule is at 4 - 0.5 metres.
        RayHit hit = Assert.Single(Physics.CapsuleSweepAll(new(0, 4, 0), new(0, 6, 0), radius: 0.5f, -Vector3.UnitY));
        // The lower end falls from 3.5 to the floor at 1, which makes 2.5 metres. The normal
        // points up, against the movement.
        Assert.Equal(3.5f - 1, hit.Distance, 1e-3f);
        Assert.Equal(1, hit.Normal.Y, 1e-3f);
    }

    [Fact]
    public void A_ray_can_not_pass_between_two_triangles_that_share_an_edge()
    {
        const int SIDE = 24;
        const float CELL_SIZE = 0.7f;
        var random = new Random(5);
        // A hilly floor with SIDE × SIDE corners, and the origin somewhere inside. Each of its squares consists of two triangles.
        var corners = new Vector3[SIDE * SIDE];
        // The row of a corner gives x and its column z. So x runs from -6.3 to 9.8 and z from -9.1
        // to 7, while the random heights stay between 0 and 1.
        for (int i = 0; i < corners.Length; i++)
            corners[i] = new((i / SIDE - 9) * CELL_SIZE, random.NextSingle(), (i % SIDE - 13) * CELL_SIZE);
        var triangles = new List<int>();
        for (int row = 0; row < SIDE - 1; row++)
        {
            for (int column = 0; column < SIDE - 1; column++)
            {
                // The four corners go around a square, and both triangles share the diagonal from
                // a to c. For the first square they are 0, 1, 25 and 24. This order turns the
                // front side up, which the rays from above need.
                int a = row * SIDE + column, b = a + 1, c = a + SIDE + 1, d = a + SIDE;
                triangles.AddRange([a, b, c, a, c, d]);
            }
        }
        var mesh = new Mesh { Positions = corners };
        mesh.SetTriangles(0, [.. triangles]);
        AddCollider<MeshCollider>(default).Mesh = mesh;

        // Aim at each inner corner, and at random points of the three edges that begin there.
        for (int row = 1; row < SIDE - 2; row++)
        {
            // Both loops end at 21, so the edges lead at most to row or column 22. The border at
            // 23 is never a target, and a ray there could miss for good reason.
            for (int column = 1; column < SIDE - 2; column++)
            {
                int corner = row * SIDE + column;
                // The first end is the corner itself, so the interpolation gives exactly this
                // corner. The others are the ends of two sides and of the diagonal.
                foreach (int edgeEnd in (int[])[corner, corner + 1, corner + SIDE, corner + SIDE + 1])
                {
                    Vector3 target = Vector3.Lerp(corners[corner], corners[edgeEnd], random.NextSingle());
                    // The ray starts far above the highest corner and falls straight down, so it
                    // can only miss by slipping through a gap.
                    Assert.True(Physics.Raycast(new(target with { Y = 30 }, -Vector3.UnitY), out _), $"The ray has missed {target}.");
                }
            }
        }
    }

    [Fact]
    public void Casting_a_ray_allocates_no_memory_if_the_list_for_the_hits_exists()
    {
        Collider[] colliders = AddRandomColliders(100, new Random(3));
        // The list is created outside the measured action and used again by each call.
        var hits = new List<RayHit>();
        int next = 0;

        Allocations.AssertNone(() =>
        {
            // Moving a collider before each query includes the update of the search structure in
            // the measurement.
            colliders[next % colliders.Length].Transform.Position += Vector3.UnitX;
            next++;
            Physics.RaycastAll(new(new(-9, 0, 0), Vector3.UnitX), hits);
            Physics.Raycast(new(new(-9, 0, 0), Vector3.UnitX), out _);
        });
    }

    /// <summary>Returns the colliders that a ray hits, nearest first, with the distance of each hit.</summary>
    private static (Collider Collider, float Distance)[] CastSimpleRay(Collider[] colliders, Ray ray, float maxDistance)
    {
        var hits = new List<(Collider Collider, float Distance)>();
        // Cast returns null for a collider that isn't hit, and the pattern then leaves it out.
        foreach (Collider collider in colliders)
            if (SimpleRayCaster.Cast(collider, ray, maxDistance) is { } distance)
                hits.Add((collider, distance));
        // OrderBy is stable, so hits at equal distances keep the order in which the colliders were
        // created.
        return [.. hits.OrderBy(hit => hit.Distance)];
    }

    /// <summary>Returns the colliders that a ball overlaps. It is a capsule without length that doesn't move.</summary>
    private static RayHit[] FindOverlapping(Vector3 center, float radius, int layers = -1) =>
        Physics.CapsuleSweepAll(center, center, radius, direction: default, layers: layers);

    /// <summary>Returns a random point in a cube with sides of 20 metres around the origin.</summary>
    private static Vector3 GetRandomPoint(Random random) => new(
        random.NextSingle() * 20 - 10, random.NextSingle() * 20 - 10, random.NextSingle() * 20 - 10);

    private static Collider[] AddRandomColliders(int count, Random random) =>
        [.. Enumerable.Range(0, count).Select(_ => AddRandomCollider(random))];

    private static Collider AddRandomCollider(Random random)
    {
        Collider collider = random.Next(3) switch
        {
            0 => AddCollider<BoxCollider>(default),
            1 => AddCollider<SphereCollider>(default),
            _ => AddCollider<CapsuleCollider>(default),
        };
        // Each side is at most 10 / 4 = 2.5 metres long. The absolute value is needed because the
        // random coordinates can be negative.
        if (collider is BoxCollider box)
            box.Size = Vector3.Abs(GetRandomPoint(random)) / 4;
        if (collider is CapsuleCollider capsule)
        {
            capsule.Axis = random.Next(3);
            // The height is from 1 to 4 metres, so it isn't less than the diameter at a radius of
            // 0.5.
            capsule.Height = 1 + random.NextSingle() * 3;
        }
        collider.Transform.Position = GetRandomPoint(random);
        // This gives angles between -300 and 300 degrees on each axis.
        collider.Transform.EulerAngles = GetRandomPoint(random) * 30;
        // One number is used for all three axes, from 0.5 to 2.5. An uneven scale would need a
        // different distance calculation, since spheres and capsules stay round under it.
        collider.Transform.LocalScale = new(0.5f + random.NextSingle() * 2);
        return collider;
    }

    private static T AddCollider<T>(Vector3 position) where T : Collider
    {
        var sceneObject = new SceneObject(typeof(T).Name);
        sceneObject.Transform.Position = position;
        return sceneObject.AddComponent<T>();
    }

    /// <summary>Adds a square mesh above the origin whose front side is the upper side.</summary>
    private static void AddFloor(float height, float size)
    {
        // The corners run from -1 to 1, so half the size is the scale that gives the wanted width:
        // 3 for a size of 6. Their order makes the normal of both triangles point up.
        var mesh = new Mesh { Positions = [new(-1, 0, -1), new(-1, 0, 1), new(1, 0, 1), new(1, 0, -1)] };
        mesh.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        var floor = AddCollider<MeshCollider>(new(0, height, 0));
        floor.Mesh = mesh;
        floor.Transform.LocalScale = new(size / 2, 1, size / 2);
    }

    private static void AssertBounds(Vector3 center, Vector3 size, Bounds actual)
    {
        Assert.True(Vector3.Distance(center, actual.Center) < 1e-5f, $"{actual}");
        // The extents are half the size, so a box of 6 × 4 × 2 metres has the extents (3, 2, 1).
        Assert.True(Vector3.Distance(size / 2, actual.Extents) < 1e-5f, $"{actual}");
    }
}
