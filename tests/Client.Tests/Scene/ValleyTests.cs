using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

/// <summary>The land of the sample game.</summary>
public sealed class ValleyTests : StageTest
{
    private const float MEADOW = -10, CLOUDS = -25;

    [Fact]
    public void Beyond_its_edge_no_piece_of_land_floats_over_the_clouds()
    {
        Open("resources_prefab*", "resources_shader*", "scene_valley");
        OpenValley();
        Mesh ground = SceneObject.Find("map/ground")!.GetComponent<MeshCollider>()!.Mesh!;
        IEnumerable<Vector3[]> faces = ground.GetTriangles(0).Select(i => ground.Positions[i]).Chunk(3);
        Vector3[][] below = [.. faces.Where(face => face.All(p => p.Y < MEADOW))];
        Assert.NotEmpty(below);
        Assert.DoesNotContain(below, face => IsLevel(face) && face.Any(p => p.Y > CLOUDS));
    }

    private static bool IsLevel(Vector3[] face)
    {
        Vector3 normal = Vector3.Cross(face[1] - face[0], face[2] - face[0]);
        return MathF.Abs(normal.Y) > 0.6f * normal.Length();
    }
}
