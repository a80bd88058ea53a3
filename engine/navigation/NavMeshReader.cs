using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>The saved form of a navigation mesh: a head, all corners, then each polygon as a list of corners.</summary>
internal sealed class NavMeshReader : AssetReader
{
    public const string EXTENSION = ".navmesh";

    private const uint MARK = 0x3156414E; // "NAV1"
    private const int CORNER_SIZE = 3 * sizeof(float);

    [ModuleInitializer]
    internal static void Hook() => Register(new NavMeshReader(), EXTENSION);

    /// <summary>Links the polygons, which takes longest, so that it needn't be done while the game runs.</summary>
    public override object Prepare(string path, byte[] bytes)
    {
        using var reader = new BinaryReader(new MemoryStream(bytes));
        try
        {
            if (reader.ReadUInt32() != MARK) throw new AssetException(path, "", "isn't a baked navigation mesh");
            float step = reader.ReadSingle(), radius = reader.ReadSingle();
            var corners = new Vector3[ReadCount(path, reader, CORNER_SIZE)];
            for (int i = 0; i < corners.Length; i++)
            {
                corners[i] = new(reader.ReadSingle(), reader.ReadSingle(), reader.ReadSingle());
                if (!float.IsFinite(corners[i].LengthSquared())) throw Broken(path, reader);
            }
            var polygons = new Vector3[ReadCount(path, reader, 1)][];
            for (int i = 0; i < polygons.Length; i++)
            {
                polygons[i] = new Vector3[reader.ReadByte()];
                for (int j = 0; j < polygons[i].Length; j++)
                    polygons[i][j] = reader.ReadInt32() is var corner && (uint)corner < corners.Length
                        ? corners[corner]
                        : throw Broken(path, reader);
                if (polygons[i].Length < 3) throw Broken(path, reader);
            }
            return new NavMesh(new(polygons, step), radius);
        }
        catch (EndOfStreamException) { throw new AssetException(path, "", "ends too early"); }
    }

    public override void Read(AssetSource source) => source.Add((NavMesh)source.Prepared!);

    public static byte[] Write(NavMesh mesh)
    {
        var corners = new Dictionary<Vector3, int>();
        foreach (Vector3 corner in mesh.Surface.Whole.SelectMany(polygon => polygon.Corners))
            corners.TryAdd(corner, corners.Count);
        var bytes = new MemoryStream();
        var writer = new BinaryWriter(bytes);
        writer.Write(MARK);
        writer.Write(mesh.Surface.Step);
        writer.Write(mesh.Radius);
        writer.Write(corners.Count);
        foreach (Vector3 corner in corners.Keys)
        {
            writer.Write(corner.X);
            writer.Write(corner.Y);
            writer.Write(corner.Z);
        }
        writer.Write(mesh.Surface.Whole.Count);
        foreach (NavPolygon polygon in mesh.Surface.Whole)
        {
            writer.Write((byte)polygon.Corners.Length);
            foreach (Vector3 corner in polygon.Corners) writer.Write(corners[corner]);
        }
        return bytes.ToArray();
    }

    /// <summary>A number of things that the rest of the file has room for.</summary>
    private static int ReadCount(string path, BinaryReader reader, int size)
    {
        int count = reader.ReadInt32();
        long left = reader.BaseStream.Length - reader.BaseStream.Position;
        return count >= 0 && (long)count * size <= left ? count : throw Broken(path, reader);
    }

    private static AssetException Broken(string path, BinaryReader reader) =>
        new(path, $"byte {reader.BaseStream.Position}", "the navigation mesh is damaged");
}
