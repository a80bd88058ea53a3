using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

/// <summary>Tests the landscape of the sample game.</summary>
public sealed class ValleyTests : StageTest
{
    /// <summary>The height of the clouds below the land, in metres.</summary>
    private const float CLOUD_HEIGHT = -25;
    /// <summary>The number of corners of a stone that lies on a ledge. The edge of the land has more corners.</summary>
    private const int STONE_CORNERS = 12;

    [Fact]
    public void The_land_is_one_piece_and_its_edge_extends_into_the_clouds()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();

        Mesh ground = SceneObject.Find("map/ground")!.GetComponent<MeshCollider>()!.Mesh!;
        Assert.Single(FindPieces(ground));

        // This mesh also contains the stones on the ledges. The edge of the land is its only larger piece.
        Mesh brink = SceneObject.Find("map/meadow/brink")!.GetComponent<MeshRenderer>()!.Mesh!;
        HashSet<Vector3> edge = Assert.Single(FindPieces(brink), piece => piece.Count > STONE_CORNERS);
        Assert.True(edge.Min(corner => corner.Y) < CLOUD_HEIGHT);
    }

    /// <summary>Returns the corners of each separate piece of a mesh. Triangles with a common corner are in one piece.</summary>
    private static List<HashSet<Vector3>> FindPieces(Mesh mesh)
    {
        List<HashSet<Vector3>> pieces = [];
        foreach (Vector3[] triangle in mesh.GetTriangles(0).Select(i => mesh.Positions[i]).Chunk(3))
        {
            // The triangle connects all pieces that it touches. Add the smaller ones to the largest one.
            List<HashSet<Vector3>> touchedPieces = pieces.FindAll(piece => piece.Overlaps(triangle));
            HashSet<Vector3> connected = touchedPieces.MaxBy(piece => piece.Count) ?? [];
            pieces.RemoveAll(touchedPieces.Contains);
            touchedPieces.ForEach(connected.UnionWith);
            connected.UnionWith(triangle);
            pieces.Add(connected);
        }
        return pieces;
    }
}
