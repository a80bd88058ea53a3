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
                throw new AssetException(path, "", "isn't a baked navigation mesh");
            float step = reader.ReadSingle(), radius = reader.ReadSingle();
            Vector3[] corners = ReadAll(() => new Vector3(ReadNumber(), ReadNumber(), ReadNumber()));
            NavFacet[] facets = ReadAll(() => new NavFacet(ReadAll(() => ReadReference(corners), 3)));
            NavPolygon[] polygons = ReadAll(() => new NavPolygon(
                ReadAll(() => new Vector2(ReadNumber(), ReadNumber()), 3), ReadAll(() => ReadReference(facets), 1)));
            return new NavMesh(new(polygons, step), radius);
        }
        catch (EndOfStreamException)
        {
            throw new AssetException(path, "", "ends too early");
        }

        T[] ReadAll<T>(Func<T> read, int minCount = 0)
        {
            int count = reader.ReadInt32();
            if (count < minCount || count > bytes.Length - reader.BaseStream.Position)
                throw CreateError();
            var all = new T[count];
            for (int i = 0; i < count; i++)
                all[i] = read();
            return all;
        }

        float ReadNumber() => reader.ReadSingle() is var number && float.IsFinite(number) ? number : throw CreateError();

        T ReadReference<T>(T[] from) =>
            reader.ReadInt32() is var index && (uint)index < from.Length ? from[index] : throw CreateError();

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
        WriteAll(corners.Keys, corner => WriteNumbers(corner.X, corner.Y, corner.Z));
        WriteAll(facets.Keys, facet => WriteAll(facet.Corners, corner => writer.Write(corners[corner])));
        WriteAll(polygons, polygon =>
        {
            WriteAll(polygon.Outline, corner => WriteNumbers(corner.X, corner.Y));
            WriteAll(polygon.Ground, facet => writer.Write(facets[facet]));
        });
        return bytes.ToArray();

        void WriteAll<T>(IReadOnlyCollection<T> all, Action<T> write)
        {
            writer.Write(all.Count);
            foreach (T one in all)
                write(one);
        }

        void WriteNumbers(params ReadOnlySpan<float> numbers)
        {
            foreach (float number in numbers)
                writer.Write(number);
        }
    }

    private static Dictionary<T, int> AssignNumbers<T>(IEnumerable<T> items) where T : notnull
    {
        var numbers = new Dictionary<T, int>();
        foreach (T item in items)
            numbers.TryAdd(item, numbers.Count);
        return numbers;
    }
}
