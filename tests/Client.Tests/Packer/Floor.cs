/*
 * Builds a binary glTF file in memory: one square mesh at height 0, centred on the origin. The
 * corner and index bytes are laid out first, the JSON then describes that layout with fixed counts
 * and offsets, and the headers are written last because they need both lengths.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;

namespace Kestrun.Tests.Packer;

/// <summary>Ground for scenes that only need some.</summary>
internal static class Floor
{
    /// <summary>A model of a flat square that reaches so far from the origin.</summary>
    public static byte[] Make(float reach)
    {
        Vector3[] corners = [new(-reach, 0, -reach), new(-reach, 0, reach), new(reach, 0, reach), new(reach, 0, -reach)];
        // Both triangles run counter-clockwise seen from above, so their normals point up (+Y).
        // Reversing the order would turn the ground face down.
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
        // Rounds the length up to a multiple of 4 with spaces, which JSON ignores: 701 characters
        // become 704. Characters equal bytes here because the text is ASCII.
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
