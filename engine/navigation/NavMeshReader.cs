namespace Engine;

/// <summary>
/// The saved form of a navigation mesh: a head; the corners of the ground; its facets, each a list of corners; then
/// each polygon, with its own corners on the map and the facets under it.
/// </summary>
internal sealed class NavMeshReader : AssetReader
{
    public const string EXTENSION = ".navmesh";

    private const uint MARK = 0x3156414E; // "NAV1"

    /// <summary>Links the polygons, which takes longest, so that it needn't be done while the game runs.</summary>
    public override object Prepare(string path, byte[] bytes)
    {
        using var reader = new BinaryReader(new MemoryStream(bytes));
        try
        {
            if (reader.ReadUInt32() != MARK)
                throw new AssetException(path, "", "isn't a baked navigation mesh");
            float step = reader.ReadSingle(), radius = reader.ReadSingle();
            Vector3[] corners = ReadAll(() => new Vector3(ReadNumber(), ReadNumber(), ReadNumber()));
            NavFacet[] facets = ReadAll(() => new NavFacet(ReadAll(() => Pick(corners), 3)));
            NavPolygon[] polygons = ReadAll(() => new NavPolygon(
                ReadAll(() => new Vector2(ReadNumber(), ReadNumber()), 3), ReadAll(() => Pick(facets), 1)));
            return new NavMesh(new(polygons, step), radius);
        }
        catch (EndOfStreamException)
        {
            throw new AssetException(path, "", "ends too early");
        }

        T[] ReadAll<T>(Func<T> read, int least = 0)
        {
            int count = reader.ReadInt32();
            if (count < least || count > bytes.Length - reader.BaseStream.Position)
                throw Broken();
            var all = new T[count];
            for (int i = 0; i < count; i++)
                all[i] = read();
            return all;
        }

        float ReadNumber() => reader.ReadSingle() is var number && float.IsFinite(number) ? number : throw Broken();

        T Pick<T>(T[] from) =>
            reader.ReadInt32() is var index && (uint)index < from.Length ? from[index] : throw Broken();

        AssetException Broken() =>
            new(path, $"byte {reader.BaseStream.Position}", "the navigation mesh is damaged");
    }

    public override void Read(AssetSource source) => source.Add((NavMesh)source.Prepared!);

    public static byte[] Write(NavMesh mesh)
    {
        IReadOnlyList<NavPolygon> polygons = mesh.Surface.Whole;
        Dictionary<NavFacet, int> facets = Number(polygons.SelectMany(polygon => polygon.Ground));
        Dictionary<Vector3, int> corners = Number(facets.Keys.SelectMany(facet => facet.Corners));
        var bytes = new MemoryStream();
        var writer = new BinaryWriter(bytes);
        writer.Write(MARK);
        writer.Write(mesh.Surface.Step);
        writer.Write(mesh.Radius);
        WriteAll(corners.Keys, corner => WriteNumbers(corner.X, corner.Y, corner.Z));
        WriteAll(facets.Keys, facet => WriteAll(facet.Corners, corner => writer.Write(corners[corner])));
        WriteAll(polygons, polygon =>
        {
            WriteAll(polygon.Map, corner => WriteNumbers(corner.X, corner.Y));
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

    private static Dictionary<T, int> Number<T>(IEnumerable<T> things) where T : notnull
    {
        var numbers = new Dictionary<T, int>();
        foreach (T thing in things)
            numbers.TryAdd(thing, numbers.Count);
        return numbers;
    }
}
