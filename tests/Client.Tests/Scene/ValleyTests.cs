using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

/// <summary>The land of the sample game.</summary>
public sealed class ValleyTests : StageTest
{
    private const float CLOUDS = -25;
    /// <summary>Corners of a stone that lies on a ledge.</summary>
    private const int STONE = 12;

    [Fact]
    public void The_land_is_one_piece_whose_edge_ends_in_the_clouds()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        Assert.Single(FindPieces(SceneObject.Find("map/ground")!.GetComponent<MeshCollider>()!.Mesh!));
        Mesh brink = SceneObject.Find("map/meadow/brink")!.GetComponent<MeshRenderer>()!.Mesh!;
        HashSet<Vector3> edge = Assert.Single(FindPieces(brink), piece => piece.Count > STONE);
        Assert.True(edge.Min(corner => corner.Y) < CLOUDS);
    }

    /// <summary>The corners of each piece; faces that have one in common belong together.</summary>
    private static List<HashSet<Vector3>> FindPieces(Mesh mesh)
    {
        List<HashSet<Vector3>> pieces = [];
        foreach (Vector3[] face in mesh.GetTriangles(0).Select(i => mesh.Positions[i]).Chunk(3))
        {
            List<HashSet<Vector3>> touched = pieces.FindAll(piece => piece.Overlaps(face));
            HashSet<Vector3> whole = touched.MaxBy(piece => piece.Count) ?? [];
            pieces.RemoveAll(touched.Contains);
            touched.ForEach(whole.UnionWith);
            whole.UnionWith(face);
            pieces.Add(whole);
        }
        return pieces;
    }
}
