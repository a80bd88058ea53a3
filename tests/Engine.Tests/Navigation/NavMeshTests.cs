using Xunit;

namespace Engine.Tests.Navigation;

public sealed class NavMeshTests : WorldTest
{
    [Fact]
    public void Ground_straight_below_a_point_is_preferred_to_nearer_ground_at_the_side()
    {
        // On this slope of 45 degrees, the nearest point would lie uphill.
        NavMesh.Active = Ground.Bake(size: 20, (_, point) => point.X, radius: 0);

        Assert.True(NavMesh.Sample(new(1, 5, 2), distance: 10, NavMesh.ALL_AREAS, out NavHit hit));

        Assert.Equal(new Vector3(1, 1, 2), hit.Position);
        Assert.Equal(4, hit.Distance);
    }

    [Fact]
    public void Only_ground_within_the_distance_is_found()
    {
        // The ground ends at z = 10.
        NavMesh.Active = Ground.Bake(size: 20, (_, point) => point.X, radius: 0);

        Assert.True(NavMesh.Sample(new(0, 0, 13), distance: 4, NavMesh.ALL_AREAS, out NavHit hit));
        Assert.Equal(new(0, 0, 10), hit.Position);

        Assert.False(NavMesh.Sample(new(0, 0, 13), distance: 2, NavMesh.ALL_AREAS, out _));
        Assert.False(NavMesh.Sample(new(0, 20, 0), distance: 10, NavMesh.ALL_AREAS, out _));
    }

    [Fact]
    public void A_ray_and_a_search_for_the_nearest_wall_find_the_same_wall()
    {
        // The wall begins at x = 3, and the mesh keeps its distance from it.
        const float RADIUS = 0.5f, WALL_X = 3 - RADIUS;
        NavMesh.Active = Ground.Bake(size: 20, (center, _) => center.X is > 3 and < 4 ? float.NaN : 0, RADIUS);

        // This ray has half as much z as x.
        Assert.True(NavMesh.Raycast(default, new(8, 0, 4), NavMesh.ALL_AREAS, out NavHit hit));
        Assert.Equal(new(WALL_X, 0, WALL_X / 2), hit.Position);
        Assert.Equal(1, Vector3.Dot(-Vector3.UnitX, hit.Normal), 1e-5f);

        // This ray ends before the wall.
        Assert.False(NavMesh.Raycast(default, new(2, 0, 4), NavMesh.ALL_AREAS, out hit));
        Assert.Equal(new(2, 0, 4), hit.Position);

        Assert.True(NavMesh.FindClosestEdge(new(1, 0, 1), NavMesh.ALL_AREAS, out hit));
        Assert.Equal(new(WALL_X, 0, 1), hit.Position);
        Assert.Equal(WALL_X - 1, hit.Distance);
    }

    [Fact]
    public void The_mesh_has_the_heights_of_the_ground()
    {
        NavMesh.Active = Ground.Bake(size: 30, (_, point) => GetHeight(point), 0.3f);

        for (int x = -14; x <= 14; x++)
        {
            for (int z = -14; z <= 14; z++)
            {
                Assert.True(NavMesh.Sample(new(x, 0, z), distance: 10, NavMesh.ALL_AREAS, out NavHit hit));
                Assert.Equal(GetHeight(new(x, z)), hit.Position.Y, 1e-3f);
            }
        }

        static float GetHeight(Vector2 point) => 2 * MathF.Sin(point.X / 3) + MathF.Cos(point.Y / 2);
    }

    [Fact]
    public void Ground_that_is_too_steep_is_not_a_part_of_the_mesh()
    {
        // The ground is flat up to x = 0, and then rises by 50 degrees.
        NavMesh.Active = Ground.Bake(size: 20, (_, point) => MathF.Max(0, point.X) * 1.2f, radius: 0);

        Assert.True(NavMesh.Sample(new(5, 6, 0), distance: 20, NavMesh.ALL_AREAS, out NavHit hit));

        Assert.Equal(Vector3.Zero, hit.Position);
    }

    [Fact]
    public void A_saved_mesh_can_be_read_again()
    {
        NavMesh mesh = Ground.CreateRough();
        byte[] bytes = mesh.ToBytes();

        var read = (NavMesh)new NavMeshReader().Prepare("a.navmesh", bytes);

        Assert.Equal(
            mesh.Surface.BakedPolygons.Select(polygon => polygon.Outline),
            read.Surface.BakedPolygons.Select(polygon => polygon.Outline));
        Assert.Equal(mesh.Radius, read.Radius);
        Assert.Equal(mesh.Surface.Step, read.Surface.Step);
        Assert.Equal(bytes, read.ToBytes());
    }

    /// <summary>Otherwise players would have to download an unchanged mesh again after each update.</summary>
    [Fact]
    public void Baking_the_same_ground_again_results_in_the_same_file() =>
        Assert.Equal(Ground.CreateRough().ToBytes(), Ground.CreateRough().ToBytes());

    [Fact]
    public void A_damaged_file_is_refused()
    {
        var reader = new NavMeshReader();
        byte[] bytes = Ground.CreateRough().ToBytes();

        byte[] incomplete = bytes[..^3];
        Assert.Throws<AssetException>(() => reader.Prepare("a.navmesh", incomplete));

        byte[] otherFormat = [1, 2, 3, 4, 5];
        Assert.Throws<AssetException>(() => reader.Prepare("a.navmesh", otherFormat));

        // The number of corners follows after three values of four bytes each. This makes it far too large.
        bytes[3 * 4 + 2] = 0x70;
        Assert.Throws<AssetException>(() => reader.Prepare("a.navmesh", bytes));
    }
}
