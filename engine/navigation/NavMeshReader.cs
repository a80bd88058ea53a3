namespace Engine;

/// <summary>
/// Reads and writes .navmesh files. A file consists of a header, the corners of the ground, its facets as lists of
/// corners, and the polygons. Each polygon has its own corners on the map and a list of the facets under it.
/// </summary>
internal sealed class NavMeshReader : AssetReader
{
    public const string EXTENSION = ".navmesh";

    private const uint FILE_MARK = 0x3156414E; // "NAV1"

    /// <summary>
    /// Reads the mesh and links its polygons. Linking takes longest, so it is done here, in the background.
    /// </summary>
    public override object Prepare(string path, byte[] bytes)
    {
        using var reader = new BinaryReader(new MemoryStream(bytes));
        try
        {
            if (reader.ReadUInt32() != FILE_MARK)
                throw new AssetException(path, "", "this isn't a navigation mesh from the packer");
            float step = reader.ReadSingle();
            float radius = reader.ReadSingle();
            Vector3[] corners = ReadList(() => new Vector3(ReadNumber(), ReadNumber(), ReadNumber()));
            NavFacet[] facets = ReadList(() => new NavFacet(ReadList(() => ReadReference(corners), minCount: 3)));
            NavPolygon[] polygons = ReadList(ReadPolygon);
            return new NavMesh(new(polygons, step), radius);

            NavPolygon ReadPolygon()
            {
                Vector2[] outline = ReadList(() => new Vector2(ReadNumber(), ReadNumber()), minCount: 3);
                NavFacet[] ground = ReadList(() => ReadReference(facets), minCount: 1);
                return new(outline, ground);
            }
        }
        catch (EndOfStreamException)
        {
            throw new AssetException(path, "", "the navigation mesh is incomplete");
        }

        T[] ReadList<T>(Func<T> readItem, int minCount = 0)
        {
            int count = reader.ReadInt32();
            // Each item takes more than one byte, so there can't be more items than bytes.
            if (count < minCount || count > bytes.Length - reader.BaseStream.Position)
                throw CreateError();
            var items = new T[count];
            for (int i = 0; i < count; i++)
                items[i] = readItem();
            return items;
        }

        float ReadNumber()
        {
            float number = reader.ReadSingle();
            return float.IsFinite(number) ? number : throw CreateError();
        }

        T ReadReference<T>(T[] items)
        {
            int index = reader.ReadInt32();
            if (index < 0 || index >= items.Length)
                throw CreateError();
            return items[index];
        }

        AssetException CreateError() =>
            new(path, $"byte {reader.BaseStream.Position}", "the navigation mesh is damaged");
    }

    public override void Read(AssetSource source) => source.Add((NavMesh)source.Prepared!);

    public static byte[] Write(NavMesh mesh)
    {
        IReadOnlyList<NavPolygon> polygons = mesh.Surface.BakedPolygons;
        Dictionary<NavFacet, int> facets = AssignNumbers(polygons.SelectMany(polygon => polygon.Ground));
        Dictionary<Vector3, int> corners = AssignNumbers(facets.Keys.SelectMany(facet => facet.Corners));
        var bytes = new MemoryStream();
        var writer = new BinaryWriter(bytes);
        writer.Write(FILE_MARK);
        writer.Write(mesh.Surface.Step);
        writer.Write(mesh.Radius);
        WriteList(corners.Keys, corner => WriteNumbers(corner.X, corner.Y, corner.Z));
        WriteList(facets.Keys, facet => WriteList(facet.Corners, corner => writer.Write(corners[corner])));
        WriteList(polygons, polygon =>
        {
            WriteList(polygon.Outline, corner => WriteNumbers(corner.X, corner.Y));
            WriteList(polygon.Ground, facet => writer.Write(facets[facet]));
        });
        return bytes.ToArray();

        void WriteList<T>(IReadOnlyCollection<T> items, Action<T> writeItem)
        {
            writer.Write(items.Count);
            foreach (T item in items)
                writeItem(item);
        }

        void WriteNumbers(params ReadOnlySpan<float> numbers)
        {
            foreach (float number in numbers)
                writer.Write(number);
        }
    }

    /// <summary>Numbers the distinct items from 0, in their order.</summary>
    private static Dictionary<T, int> AssignNumbers<T>(IEnumerable<T> items) where T : notnull
    {
        var numbers = new Dictionary<T, int>();
        foreach (T item in items)
            numbers.TryAdd(item, numbers.Count);
        return numbers;
    }
}
