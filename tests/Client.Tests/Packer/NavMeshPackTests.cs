/*
 * Packs a small hall, opens the resulting bundles and casts a ray across its navigation mesh to
 * see how far the ground reaches. Each test varies the floor model or the scene, then checks the
 * measured distance, the reported problems or the loaded objects.
 */
using Engine;
using Kestrun.Packer;

namespace Kestrun.Tests.Packer;

public sealed class NavMeshPackTests : WorldTest
{
    /// <summary>
    /// xUnit creates a new instance for each test, so this runs before each one. It writes no
    /// floor.glb, which the test for missing ground relies on.
    /// </summary>
    public NavMeshPackTests()
    {
        Folder.Write("resources/Hall/hall.navmesh", """{ "ground": ["floor.glb"], "radius": 0.5 }"""u8);
        Folder.Write("scene/hall.scene", """{ "navMesh": "Hall/hall.navmesh" }"""u8);
    }

    [Fact]
    public void A_scene_gets_the_mesh_that_was_baked_from_its_ground()
    {
        Folder.Write("resources/Hall/floor.glb", Floor.Make(5));
        // The mesh stops one radius short of the edge: 5 - 0.5 = 4.5.
        Assert.Equal(4.5f, MeasureHall());
        Folder.Write("resources/Hall/floor.glb", Floor.Make(8));
        Assert.Equal(7.5f, MeasureHall());
    }

    [Fact]
    public void Ground_that_is_missing_or_too_small_is_refused()
    {
        Assert.Contains("there is no \"floor.glb\" beside it", Pack().Problems.Select(problem => problem.Text));
        // A half size of 0.4 is less than the radius of 0.5, so nothing walkable remains.
        Folder.Write("resources/Hall/floor.glb", Floor.Make(0.4f));
        Assert.Contains("nobody could stand anywhere on this ground", Pack().Problems.Select(problem => problem.Text));
    }

    [Fact]
    public void What_one_walks_on_can_be_seen_too()
    {
        Folder.Write("resources/Hall/floor.glb", Floor.Make(5));
        Folder.Write("scene/hall.scene",
            """{ "navMesh": "Hall/hall.navmesh", "children": [ { "name": "seen", "from": "Hall/floor.glb" } ] }"""u8);
        MeasureHall();
        Assert.NotNull(SceneObject.Find("seen"));
    }

    private PackResult Pack() => ContentPacker.Pack(Folder, Path.Combine(Folder, "out"));

    /// <summary>How far one can go from the middle of the packed hall.</summary>
    private float MeasureHall()
    {
        PackResult result = Pack();
        Assert.Empty(result.Problems);
        Bundle[] bundles = [.. result.Bundles.Select(name => Bundle.Open(Path.Combine(Folder, "out", name))!)];
        Scenes.Load("hall");
        Step();
        // The target lies far beyond the floors used here, so the ray must hit the mesh's edge.
        Assert.True(NavMesh.Raycast(default, new(100, 0, 0), NavMesh.ALL_AREAS, out NavHit hit));
        foreach (Bundle bundle in bundles)
            bundle.Close(withObjects: true);
        // Rounding absorbs small float errors, so callers can compare exactly.
        return MathF.Round(hit.Position.X, 3);
    }
}
