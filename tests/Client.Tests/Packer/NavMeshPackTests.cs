using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using Engine;
using Kestrun.Packer;

namespace Kestrun.Tests.Packer;

public sealed class NavMeshPackTests : WorldTest
{
    public NavMeshPackTests()
    {
        Folder.Write("resources/Hall/hall.navmesh", """{ "ground": ["floor.glb"], "radius": 0.5 }"""u8);
        Folder.Write("scene/hall.scene", """{ "navMesh": "Hall/hall.navmesh" }"""u8);
    }

    [Fact]
    public void A_scene_gets_the_mesh_that_was_baked_from_its_ground()
    {
        Folder.Write("resources/Hall/floor.glb", Floor(5));
        Assert.Equal(4.5f, MeasureHall());
        Folder.Write("resources/Hall/floor.glb", Floor(8));
        Assert.Equal(7.5f, MeasureHall());
    }

    [Fact]
    public void Ground_that_is_missing_or_too_small_is_refused()
    {
        Assert.Contains("there is no \"floor.glb\" beside it", Pack().Problems.Select(problem => problem.Text));
        Folder.Write("resources/Hall/floor.glb", Floor(0.4f));
        Assert.Contains("nobody could stand anywhere on this ground", Pack().Problems.Select(problem => problem.Text));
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
        Assert.True(NavMesh.Raycast(default, new(100, 0, 0), NavMesh.ALL_AREAS, out NavHit hit));
        foreach (Bundle bundle in bundles)
            bundle.Close(withObjects: true);
        return MathF.Round(hit.Position.X, 3);
    }

    /// <summary>A model of a flat square that reaches so far from the origin.</summary>
    private static byte[] Floor(float reach)
    {
        Vector3[] corners = [new(-reach, 0, -reach), new(-reach, 0, reach), new(reach, 0, reach), new(reach, 0, -reach)];
        ushort[] triangles = [0, 1, 2, 0, 2, 3];
        byte[] data = [.. MemoryMarshal.AsBytes<Vector3>(corners), .. MemoryMarshal.AsBytes<ushort>(triangles)];
        string json = $$"""
            { "asset": { "version": "2.0" }, "scene": 0, "scenes": [ { "nodes": [0] } ], "nodes": [ { "mesh": 0 } ],
              "meshes": [ { "primitives": [ { "attributes": { "POSITION": 0 }, "indices": 1 } ] } ],
              "accessors": [
                { "bufferView": 0, "componentType": 5126, "count": 4, "type": "VEC3",
                  "min": [{{-reach}}, 0, {{-reach}}], "max": [{{reach}}, 0, {{reach}}] },
                { "bufferView": 1, "componentType": 5123, "count": 6, "type": "SCALAR" } ],
              "bufferViews": [ { "buffer": 0, "byteLength": 48 }, { "buffer": 0, "byteOffset": 48, "byteLength": 12 } ],
              "buffers": [ { "byteLength": 60 } ] }
            """;
        byte[] text = Encoding.UTF8.GetBytes(json.PadRight((json.Length + 3) / 4 * 4));
        var bytes = new MemoryStream();
        var writer = new BinaryWriter(bytes);
        writer.Write("glTF"u8);
        writer.Write(2);
        writer.Write(12 + 8 + text.Length + 8 + data.Length);
        writer.Write(text.Length);
        writer.Write("JSON"u8);
        writer.Write(text);
        writer.Write(data.Length);
        writer.Write("BIN\0"u8);
        writer.Write(data);
        return bytes.ToArray();
    }
}
