/*
 * Assembles a .glb file by hand: a file header, a JSON part and a binary part with the vertices
 * and indices of two triangles. The JSON holds literal sizes, so it must change together with the
 * arrays.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;

namespace Kestrun.Tests.Packer;

/// <summary>Creates simple ground for test scenes.</summary>
internal static class GroundModel
{
    /// <summary>Returns a .glb file with a flat square around the origin.</summary>
    /// <param name="halfSize">The distance from the origin to each edge, in metres.</param>
    public static byte[] CreateSquare(float halfSize)
    {
        Vector3[] corners =
            [new(-halfSize, 0, -halfSize), new(-halfSize, 0, halfSize), new(halfSize, 0, halfSize), new(halfSize, 0, -halfSize)];
        ushort[] triangles = [0, 1, 2, 0, 2, 3];
        // Four corners of 12 bytes give 48, and six indices of 2 bytes give 12. The indices
        // therefore start at byte 48, and the total of 60 is already a multiple of 4, so this part
        // needs no padding.
        byte[] data = [.. MemoryMarshal.AsBytes<Vector3>(corners), .. MemoryMarshal.AsBytes<ushort>(triangles)];
        string json = $$"""
            { "asset": { "version": "2.0" }, "scene": 0, "scenes": [ { "nodes": [0] } ], "nodes": [ { "mesh": 0 } ],
              "meshes": [ { "primitives": [ { "attributes": { "POSITION": 0 }, "indices": 1 } ] } ],
              "accessors": [
                { "bufferView": 0, "componentType": 5126, "count": 4, "type": "VEC3",
                  "min": [{{-halfSize}}, 0, {{-halfSize}}], "max": [{{halfSize}}, 0, {{halfSize}}] },
                { "bufferView": 1, "componentType": 5123, "count": 6, "type": "SCALAR" } ],
              "bufferViews": [ { "buffer": 0, "byteLength": 48 }, { "buffer": 0, "byteOffset": 48, "byteLength": 12 } ],
              "buffers": [ { "byteLength": 60 } ] }
            """;
        // The length of each part must be a multiple of 4.
        byte[] text = Encoding.UTF8.GetBytes(json.PadRight((json.Length + 3) / 4 * 4));

        const int FILE_HEADER_SIZE = 12, PART_HEADER_SIZE = 8, VERSION = 2;
        var bytes = new MemoryStream();
        var writer = new BinaryWriter(bytes);
        // The u8 literal is written as raw bytes. A string would get a length prefix from
        // BinaryWriter and break the header.
        writer.Write("glTF"u8);
        writer.Write(VERSION);
        // The total includes the file header and both part headers, while each part's own length
        // leaves its header out. With 700 bytes of text it is 12 + 8 + 700 + 8 + 60 = 788.
        writer.Write(FILE_HEADER_SIZE + PART_HEADER_SIZE + text.Length + PART_HEADER_SIZE + data.Length);
        writer.Write(text.Length);
        writer.Write("JSON"u8);
        writer.Write(text);
        writer.Write(data.Length);
        writer.Write("BIN\0"u8);
        writer.Write(data);
        return bytes.ToArray();
    }
}
