using Xunit;

namespace Engine.Tests.Navigation;

public sealed class NavMeshTests : WorldTest
{
    [Fact]
    public void Ground_below_counts_before_ground_to_the_side()
    {
        // A slope of 45 degrees: the nearest point in space would lie uphill.
        NavMesh.Active = Ground.Bake(20, (_, place) => place.X, 0);
        Assert.True(NavMesh.Sample(new(1, 5, 2), 10, NavMesh.ALL_AREAS, out NavHit hit));
        Assert.Equal((new Vector3(1, 1, 2), 4), (hit.Position, hit.Distance));
        Assert.True(NavMesh.Sample(new(0, 0, 13), 4, NavMesh.ALL_AREAS, out hit));
        Assert.Equal(new(0, 0, 10), hit.Position);
        Assert.False(NavMesh.Sample(new(0, 0, 13), 2, NavMesh.ALL_AREAS, out _));
        Assert.False(NavMesh.Sample(new(0, 20, 0), 10, NavMesh.ALL_AREAS, out _));
    }

    [Fact]
    public void Walls_stop_a_ray_and_are_found()
    {
        NavMesh.Active = Ground.Bake(20, (center, _) => center.X is > 3 and < 4 ? float.NaN : 0, 0.5f);
        Assert.True(NavMesh.Raycast(default, new(8, 0, 4), NavMesh.ALL_AREAS, out NavHit hit));
        Assert.Equal(new(2.5f, 0, 1.25f), hit.Position);
        Assert.Equal(1, Vector3.Dot(-Vector3.UnitX, hit.Normal), 1e-5f);
        Assert.False(NavMesh.Raycast(default, new(2, 0, 4), NavMesh.ALL_AREAS, out hit));
        Assert.Equal(new(2, 0, 4), hit.Position);

        Assert.True(NavMesh.FindClosestEdge(new(1, 0, 1), NavMesh.ALL_AREAS, out hit));
        Assert.Equal((new(2.5f, 0, 1), 1.5f), (hit.Position, hit.Distance));
    }

    [Fact]
    public void Heights_follow_the_ground_and_steep_ground_stays_out()
    {
        float Height(Vector2 place) => 2 * MathF.Sin(place.X / 3) + MathF.Cos(place.Y / 2);
        NavMesh.Active = Ground.Bake(30, (_, place) => Height(place), 0.3f);
        for (int x = -14; x <= 14; x++)
        {
            for (int z = -14; z <= 14; z++)
            {
                Assert.True(NavMesh.Sample(new(x, 0, z), 10, NavMesh.ALL_AREAS, out NavHit hit));
                Assert.Equal(Height(new(x, z)), hit.Position.Y, 1e-3f);
            }
        }
        NavMesh.Active = Ground.Bake(20, (_, place) => MathF.Max(0, place.X) * 1.2f, 0);
        Assert.True(NavMesh.Sample(new(5, 6, 0), 20, NavMesh.ALL_AREAS, out NavHit below));
        Assert.Equal(Vector3.Zero, below.Position);
    }

    [Fact]
    public void A_saved_mesh_comes_back_and_a_damaged_one_is_refused()
    {
        NavMesh mesh = Ground.Rough();
        var reader = new NavMeshReader();
        byte[] bytes = mesh.Save();
        var read = (NavMesh)reader.Prepare("a.navmesh", bytes);
        Assert.Equal(mesh.Surface.BakedPolygons.Select(p => p.Outline), read.Surface.BakedPolygons.Select(p => p.Outline));
        Assert.Equal(bytes, read.Save());
        // Baked again it is the same, so that nobody has to download it again.
        Assert.Equal(bytes, Ground.Rough().Save());
        Assert.Equal((mesh.Radius, mesh.Surface.Step), (read.Radius, read.Surface.Step));

        Assert.Throws<AssetException>(() => reader.Prepare("a.navmesh", bytes[..^3]));
        Assert.Throws<AssetException>(() => reader.Prepare("a.navmesh", [1, 2, 3, 4, 5]));
        bytes[14] = 0x70;
        Assert.Throws<AssetException>(() => reader.Prepare("a.navmesh", bytes));
    }
}
