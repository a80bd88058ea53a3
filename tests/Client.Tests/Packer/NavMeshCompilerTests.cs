using Engine;
using Kestrun.Packer;

namespace Kestrun.Tests.Packer;

public sealed class NavMeshCompilerTests : WorldTest
{
    /// <summary>
    /// The radius of the entities for which the mesh is made. They must keep this distance from the edges of the
    /// ground.
    /// </summary>
    private const float RADIUS = 0.5f;

    public NavMeshCompilerTests()
    {
        Folder.Write("resources/Hall/hall.navmesh", $$"""{ "ground": ["floor.glb"], "radius": {{RADIUS}} }""");
        Folder.Write("scene/hall.scene", """{ "navMesh": "Hall/hall.navmesh" }"""u8);
    }

    [Fact]
    public void The_mesh_of_a_scene_is_created_again_when_its_ground_changes()
    {
        WriteFloor(halfSize: 5);
        Assert.Equal(5 - RADIUS, PackAndMeasureWalkableHalfSize());

        WriteFloor(halfSize: 8);
        Assert.Equal(8 - RADIUS, PackAndMeasureWalkableHalfSize());
    }

    [Fact]
    public void Ground_that_is_missing_or_too_small_is_refused()
    {
        Assert.Contains("there is no model \"floor.glb\" in the same folder", Pack().Problems.Select(problem => problem.Text));

        WriteFloor(halfSize: RADIUS - 0.1f);
        Assert.Contains("this ground has no walkable surface", Pack().Problems.Select(problem => problem.Text));
    }

    [Fact]
    public void The_model_of_the_ground_can_also_be_a_visible_object()
    {
        WriteFloor(halfSize: 5);
        // The mesh "hall.navmesh" is made from the model "floor.glb". The scene also shows this model.
        Folder.Write("scene/hall.scene",
            """{ "navMesh": "Hall/hall.navmesh", "children": [ { "name": "visible floor", "from": "Hall/floor.glb" } ] }"""u8);

        Assert.Equal(5 - RADIUS, PackAndMeasureWalkableHalfSize());
        Assert.NotNull(SceneObject.Find("visible floor"));
    }

    private void WriteFloor(float halfSize) => Folder.Write("resources/Hall/floor.glb", GroundModel.CreateSquare(halfSize));

    private PackResult Pack() => ContentPacker.Pack(Folder, Path.Combine(Folder, "out"));

    /// <summary>
    /// Packs the hall and opens it. Returns how far an entity can walk from its centre, in metres.
    /// </summary>
    private float PackAndMeasureWalkableHalfSize()
    {
        PackResult result = Pack();
        Assert.Empty(result.Problems);
        Bundle[] bundles = [.. result.Bundles.Select(name => Bundle.Open(Path.Combine(Folder, "out", name))!)];
        Scenes.Load("hall");
        Step();
        Assert.True(NavMesh.Raycast(from: default, new(100, 0, 0), NavMesh.ALL_AREAS, out NavHit hit));
        foreach (Bundle bundle in bundles)
            bundle.Close(withObjects: true);
        return MathF.Round(hit.Position.X, 3);
    }
}
