using Xunit;

namespace Engine.Tests.Navigation;

public sealed class NavPathTests : WorldTest
{
    private readonly NavPath mPath = new();

    /// <summary>
    /// Searches random paths on ground with random holes and obstacles. The ground is turned, so that its borders aren't
    /// parallel to the axes.
    /// </summary>
    [Theory]
    [InlineData(1, 0.1f, 0)]
    [InlineData(2, 0.2f, 0)]
    [InlineData(3, 0.1f, 5)]
    public void A_path_is_as_short_as_the_one_that_a_simple_search_finds(int seed, float radius, int obstacleCount)
    {
        var random = new Random(seed);
        var holes = new HashSet<Vector2>();
        for (int i = 0; i < 14; i++)
            holes.Add(new(random.Next(-5, 5) + 0.5f, random.Next(-5, 5) + 0.5f));
        NavMesh.Active = Ground.Bake(size: 10, (center, _) => holes.Contains(center) ? float.NaN : 0, radius, angle: 0.3f);
        for (int i = 0; i < obstacleCount; i++)
        {
            var obstacle = new SceneObject("obstacle").AddComponent<NavObstacle>();
            obstacle.Transform.Position = Ground.GetRandomPoint(random, 4);
            obstacle.Transform.EulerAngles = new(0, random.Next(360), 0);
        }
        // The first query cuts the obstacles out of the surface.
        NavMesh.Sample(default, distance: 1, NavMesh.ALL_AREAS, out _);
        var simpleSearch = new VisibilityGraph(NavMesh.Active.Surface);

        int completeCount = 0;
        for (int i = 0; i < 100; i++)
        {
            Vector3 from = Ground.GetRandomPoint(random, 6), to = Ground.GetRandomPoint(random, 6);
            Assert.True(NavMesh.CalculatePath(from, to, NavMesh.ALL_AREAS, mPath));

            float length = mPath.Corners.Zip(mPath.Corners.Skip(1), Vector3.Distance).Sum();
            Assert.Equal(length, mPath.Length, 0.01f);
            Vector2 start = NavGeometry.ToMap(mPath.Corners[0]), end = NavGeometry.ToMap(mPath.Corners[^1]);
            Assert.Equal(simpleSearch.GetShortestLength(start, end), length, 0.01f);
            if (mPath.Status == NavPathStatus.Complete)
                completeCount++;
        }

        // The test would check little if most targets couldn't be reached.
        Assert.InRange(completeCount, 30, 100);
    }

    [Fact]
    public void The_path_to_an_unreachable_target_ends_at_the_nearest_reachable_point()
    {
        NavMesh.Active = Ground.CreateRough();

        Assert.True(NavMesh.CalculatePath(Vector3.Zero, Ground.IslandCenter, NavMesh.ALL_AREAS, mPath));

        Assert.Equal(NavPathStatus.Partial, mPath.Status);
        // The moat isn't exactly round, because the ground consists of squares.
        float distance = Vector3.Distance(mPath.Corners[^1], Ground.IslandCenter);
        Assert.InRange(distance, Ground.MOAT_RADIUS - 0.5f, Ground.MOAT_RADIUS + 0.8f);
    }

    [Fact]
    public void A_path_on_an_island_is_complete()
    {
        NavMesh.Active = Ground.CreateRough();
        Vector3 target = Ground.IslandCenter + Vector3.UnitX;

        Assert.True(NavMesh.CalculatePath(Ground.IslandCenter, target, NavMesh.ALL_AREAS, mPath));

        Assert.Equal(NavPathStatus.Complete, mPath.Status);
        Assert.Equal(target, mPath.Corners[^1]);
    }

    [Fact]
    public void There_is_no_path_without_a_mesh_or_for_an_area_without_ground()
    {
        // All ground belongs to the first area, which has the bit 1.
        const int SECOND_AREA = 2;
        NavMesh.Active = Ground.CreateRough();
        Assert.False(NavMesh.CalculatePath(Vector3.Zero, Vector3.One, SECOND_AREA, mPath));

        NavMesh.Active = null;
        Assert.False(NavMesh.CalculatePath(Vector3.Zero, Vector3.One, NavMesh.ALL_AREAS, mPath));
        Assert.Equal(NavPathStatus.Invalid, mPath.Status);
        Assert.Empty(mPath.Corners);
    }

    [Fact]
    public void A_path_to_a_terrace_avoids_the_part_of_its_border_that_is_too_high()
    {
        NavMesh.Active = Ground.CreateRough();

        // These points are only 8 metres apart, but the way up is at another side of the terrace.
        Vector3 below = new(-15, 0, 0), onTerrace = new(-15, Ground.TERRACE_HEIGHT, -8);
        Assert.True(NavMesh.CalculatePath(below, onTerrace, NavMesh.ALL_AREAS, mPath));

        Assert.Equal(NavPathStatus.Complete, mPath.Status);
        // The way around is about two to four times as long as the direct one.
        Assert.InRange(mPath.Length, 15, 35);
        Assert.Equal(Ground.TERRACE_HEIGHT, mPath.Corners[^1].Y, 1e-4f);
    }

    [Fact]
    public void A_path_around_an_obstacle_keeps_the_distance_that_the_mesh_keeps_from_walls()
    {
        const float RADIUS = 0.25f;
        NavMesh.Active = Ground.CreateFlat(size: 20, RADIUS);
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(12, 3, 1);
        float halfWidth = wall.Size.X / 2 + RADIUS, halfDepth = wall.Size.Z / 2 + RADIUS;

        // The path goes to one corner beside the wall, past the wall's end, and then to the target. The corners of the
        // free space are slightly cut off, so the path may be a little shorter.
        float length = GetPathLength(new(0, 0, -5), new(0, 0, 5));
        float lengthToCorner = MathF.Sqrt(halfWidth * halfWidth + (5 - halfDepth) * (5 - halfDepth));
        float maxLength = 2 * lengthToCorner + 2 * halfDepth;
        Assert.InRange(length, maxLength - RADIUS, maxLength);

        Assert.True(NavMesh.Sample(Vector3.Zero, distance: 5, NavMesh.ALL_AREAS, out NavHit hit));
        Assert.Equal(halfDepth, hit.Distance, 1e-3f);
    }

    [Fact]
    public void An_obstacle_blocks_the_ground_only_while_it_is_active_and_on_the_ground()
    {
        const float RADIUS = 0.25f;
        NavMesh.Active = Ground.CreateFlat(size: 20, RADIUS);
        Vector3 from = new(0, 0, -5), to = new(0, 0, 5);
        float directLength = Vector3.Distance(from, to);
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(40, 2, 1);

        // There are 2.2 metres under the wall, which is enough to walk there.
        wall.Transform.Position = new(0, 3.2f, 0);
        Assert.Equal(directLength, GetPathLength(from, to));

        wall.Transform.Position = default;
        GetPathLength(from, to);
        Assert.Equal(NavPathStatus.Partial, mPath.Status);
        Assert.Equal(-(wall.Size.Z / 2 + RADIUS), mPath.Corners[^1].Z, 5e-4f);

        wall.SceneObject.SetActive(false);
        Assert.Equal(directLength, GetPathLength(from, to));

        wall.SceneObject.SetActive(true);
        GetPathLength(from, to);
        Assert.Equal(NavPathStatus.Partial, mPath.Status);

        EngineObject.Destroy(wall);
        Assert.Equal(directLength, GetPathLength(from, to));
    }

    [Fact]
    public void Searching_a_path_allocates_no_memory()
    {
        NavMesh.Active = Ground.CreateRough();
        var random = new Random(5);
        Vector3[] points = [.. Enumerable.Range(0, 20).Select(_ => Ground.GetRandomPoint(random, 20))];

        Allocations.AssertNone(() =>
        {
            for (int i = 1; i < points.Length; i++)
                NavMesh.CalculatePath(points[i - 1], points[i], NavMesh.ALL_AREAS, mPath);
        });
    }

    /// <summary>Searches a path, writes it into <see cref="mPath"/>, and returns its length.</summary>
    private float GetPathLength(Vector3 from, Vector3 to)
    {
        Assert.True(NavMesh.CalculatePath(from, to, NavMesh.ALL_AREAS, mPath));
        return mPath.Length;
    }
}
