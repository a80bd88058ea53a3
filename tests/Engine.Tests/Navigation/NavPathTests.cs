using Xunit;

namespace Engine.Tests.Navigation;

public sealed class NavPathTests : WorldTest
{
    private readonly NavPath mPath = new();

    /// <summary>Ground with random holes, askew, so that nothing is in line with the axes.</summary>
    [Theory]
    [InlineData(1, 0.1f, 0)]
    [InlineData(2, 0.2f, 0)]
    [InlineData(3, 0.1f, 5)]
    public void No_way_is_shorter(int seed, float radius, int obstacles)
    {
        var random = new Random(seed);
        var holes = new HashSet<Vector2>();
        for (int i = 0; i < 14; i++)
            holes.Add(new(random.Next(-5, 5) + 0.5f, random.Next(-5, 5) + 0.5f));
        NavMesh.Active = Ground.Bake(10, (center, _) => holes.Contains(center) ? float.NaN : 0, radius, 0.3f);
        for (int i = 0; i < obstacles; i++)
        {
            var obstacle = new SceneObject("obstacle").AddComponent<NavObstacle>();
            obstacle.Transform.Position = Ground.RandomPoint(random, 4);
            obstacle.Transform.EulerAngles = new(0, random.Next(360), 0);
        }
        // The obstacles take their ground with the first query.
        NavMesh.Sample(default, 1, NavMesh.ALL_AREAS, out _);
        var graph = new SightGraph(NavMesh.Active.Surface);
        int found = 0;
        for (int i = 0; i < 100; i++)
        {
            Vector3 from = Ground.RandomPoint(random, 6), to = Ground.RandomPoint(random, 6);
            Assert.True(NavMesh.CalculatePath(from, to, NavMesh.ALL_AREAS, mPath));
            from = mPath.Corners[0];
            to = mPath.Corners[^1];
            float length = mPath.Corners.Zip(mPath.Corners.Skip(1), Vector3.Distance).Sum();
            Assert.Equal(length, mPath.Length, 0.01f);
            Assert.Equal(graph.ShortestWay(NavGeometry.ToMap(from), NavGeometry.ToMap(to)), length, 0.01f);
            if (mPath.Status == NavPathStatus.Complete)
                found++;
        }
        Assert.InRange(found, 30, 100);
    }

    [Fact]
    public void An_unreachable_target_gives_the_way_to_the_nearest_point()
    {
        NavMesh.Active = Ground.Rough();
        Vector3 island = new(14, 0, 14);
        Assert.True(NavMesh.CalculatePath(Vector3.Zero, island, NavMesh.ALL_AREAS, mPath));
        Assert.Equal(NavPathStatus.Partial, mPath.Status);
        // The moat ends 5 metres from the island's middle, give or take half a square.
        Assert.InRange(Vector3.Distance(mPath.Corners[^1], island), 4.5f, 5.8f);

        Assert.True(NavMesh.CalculatePath(island, island + Vector3.UnitX, NavMesh.ALL_AREAS, mPath));
        Assert.Equal((NavPathStatus.Complete, island + Vector3.UnitX), (mPath.Status, mPath.Corners[^1]));
        Assert.False(NavMesh.CalculatePath(Vector3.Zero, Vector3.One, 2, mPath));
        NavMesh.Active = null;
        Assert.False(NavMesh.CalculatePath(Vector3.Zero, Vector3.One, NavMesh.ALL_AREAS, mPath));
        Assert.Equal((NavPathStatus.Invalid, 0), (mPath.Status, mPath.Corners.Count));
    }

    [Fact]
    public void Steps_are_climbed_and_ledges_are_walked_around()
    {
        NavMesh.Active = Ground.Rough();
        Assert.True(NavMesh.CalculatePath(new(-15, 0, 0), new(-15, 2, -8), NavMesh.ALL_AREAS, mPath));
        Assert.Equal(NavPathStatus.Complete, mPath.Status);
        Assert.InRange(mPath.Length, 15, 35);
        Assert.Equal(2, mPath.Corners[^1].Y, 1e-4f);
    }

    [Fact]
    public void Obstacles_take_ground_away_and_give_it_back()
    {
        NavMesh.Active = Ground.Flat(20, 0.25f);
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(12, 3, 1);
        Vector3 from = new(0, 0, -5), to = new(0, 0, 5);
        // Around the wall's end with the room that was baked in, on a slightly cut corner.
        Assert.InRange(Measure(), 16.3f, 2 * MathF.Sqrt(6.25f * 6.25f + 4.25f * 4.25f) + 1.5f);
        Assert.True(NavMesh.Sample(Vector3.Zero, 5, NavMesh.ALL_AREAS, out NavHit hit));
        Assert.Equal(0.75f, hit.Distance, 1e-3f);

        wall.Transform.Position = new(0, 3.2f, 0);
        wall.Size = new(40, 2, 1);
        Assert.Equal(10, Measure());
        wall.Transform.Position = default;
        Measure();
        Assert.Equal((NavPathStatus.Partial, -0.75f), (mPath.Status, MathF.Round(mPath.Corners[^1].Z, 3)));

        wall.SceneObject.SetActive(false);
        Assert.Equal(10, Measure());
        wall.SceneObject.SetActive(true);
        Measure();
        Assert.Equal(NavPathStatus.Partial, mPath.Status);
        EngineObject.Destroy(wall);
        Assert.Equal(10, Measure());

        float Measure()
        {
            Assert.True(NavMesh.CalculatePath(from, to, NavMesh.ALL_AREAS, mPath));
            return mPath.Length;
        }
    }

    [Fact]
    public void A_path_allocates_nothing()
    {
        NavMesh.Active = Ground.Rough();
        var random = new Random(5);
        Vector3[] points = [.. Enumerable.Range(0, 20).Select(_ => Ground.RandomPoint(random, 20))];
        Allocations.AssertNone(() =>
        {
            for (int i = 1; i < points.Length; i++)
                NavMesh.CalculatePath(points[i - 1], points[i], NavMesh.ALL_AREAS, mPath);
        });
    }
}
