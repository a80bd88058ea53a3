using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Paths between random points of the valley's meadow, 60 × 60 metres, and of one ten times as large, made of mirrored
/// copies. None may allocate.
/// </summary>
[MemoryDiagnoser]
public class NavigationBenchmarks
{
    private const int SIZE = 60;
    private const int PATHS = 1000;

    private readonly NavPath mPath = new();
    private readonly Vector3[] mPoints = new Vector3[PATHS + 1];

    [Params(1, 10)]
    public int Meadows { get; set; }

    /// <summary>Metres between the ends of a path, at most.</summary>
    [Params(20, 60)]
    public int Reach { get; set; }

    [GlobalSetup]
    public void Bake()
    {
        List<Vector3> meadow = Meadow.ReadGround(), all = [];
        int columns = Math.Min(Meadows, 5), rows = Meadows / columns;
        for (int i = 0; i < Meadows; i++)
            AddCopy(meadow, i % columns, i / columns, all);
        NavMesh.Active = NavBaker.Bake(all, new() { Radius = 0.25f });
        Console.WriteLine($"// {NavMesh.Active.Surface.BakedPolygons.Count} polygons");

        var random = new Random(1);
        Vector3 start = new(-SIZE / 2f, 0, -SIZE / 2f);
        mPoints[0] = new(SIZE * columns / 2, 0, SIZE * rows / 2);
        for (int i = 1; i < mPoints.Length; i++)
        {
            do
            {
                Vector3 way = new(random.NextSingle() * 2 - 1, 0, random.NextSingle() * 2 - 1);
                mPoints[i] = mPoints[i - 1] + way * Reach;
            }
            while (!IsIn(mPoints[i] - start, columns, rows));
        }

        static bool IsIn(Vector3 place, int columns, int rows) =>
            place is { X: > 0, Z: > 0 } && place.X < SIZE * columns && place.Z < SIZE * rows;
    }

    [Benchmark(OperationsPerInvoke = PATHS)]
    public void FindPath()
    {
        for (int i = 0; i < PATHS; i++)
            NavMesh.CalculatePath(mPoints[i], mPoints[i + 1], NavMesh.ALL_AREAS, mPath);
    }

    [Benchmark(OperationsPerInvoke = PATHS)]
    public void FindNearestPoint()
    {
        for (int i = 0; i < PATHS; i++)
            NavMesh.Sample(mPoints[i], 10, NavMesh.ALL_AREAS, out _);
    }

    /// <summary>Every other one is mirrored, so that borders meet.</summary>
    private static void AddCopy(List<Vector3> meadow, int column, int row, List<Vector3> into)
    {
        var mirror = new Vector3(column % 2 == 0 ? 1 : -1, 1, row % 2 == 0 ? 1 : -1);
        var place = new Vector3(column * SIZE, 0, row * SIZE);
        bool turns = mirror.X != mirror.Z;
        for (int i = 0; i < meadow.Count; i += 3)
        {
            into.Add(meadow[i] * mirror + place);
            into.Add(meadow[turns ? i + 2 : i + 1] * mirror + place);
            into.Add(meadow[turns ? i + 1 : i + 2] * mirror + place);
        }
    }
}
