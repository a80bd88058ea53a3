using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Paths between random points of the valley's meadow, and of ground that is ten times as large. The large ground
/// consists of mirrored copies of the meadow. The search must allocate nothing.
/// </summary>
[MemoryDiagnoser]
public class NavigationBenchmarks
{
    private const int SIZE = Meadow.SIZE;
    private const int PATHS = 1000;

    private readonly NavPath mPath = new();
    /// <summary>Each path leads from one of these points to the next one.</summary>
    private readonly Vector3[] mPoints = new Vector3[PATHS + 1];

    [Params(1, 10)]
    public int Meadows { get; set; }

    /// <summary>The largest distance between the ends of a path along each axis, in metres.</summary>
    [Params(20, 60)]
    public int MaxDistance { get; set; }

    [GlobalSetup]
    public void CreateMeshAndPoints()
    {
        const int MAX_COLUMNS = 5;
        List<Vector3> meadow = Meadow.ReadGround();
        var triangles = new List<Vector3>();
        int columns = Math.Min(Meadows, MAX_COLUMNS), rows = Meadows / columns;
        for (int i = 0; i < Meadows; i++)
            AddCopy(meadow, i % columns, i / columns, triangles);
        NavMesh.Active = NavBaker.Bake(triangles, new() { Radius = 0.25f });
        Console.WriteLine($"// {NavMesh.Active.Surface.BakedPolygons.Count} polygons");

        var random = new Random(1);
        Vector3 corner = new(-SIZE / 2f, 0, -SIZE / 2f);
        mPoints[0] = new(SIZE * columns / 2, 0, SIZE * rows / 2);
        for (int i = 1; i < mPoints.Length; i++)
        {
            do
            {
                Vector3 offset = new(random.NextSingle() * 2 - 1, 0, random.NextSingle() * 2 - 1);
                mPoints[i] = mPoints[i - 1] + offset * MaxDistance;
            }
            while (!IsOnGround(mPoints[i] - corner));
        }

        bool IsOnGround(Vector3 offset) =>
            offset is { X: > 0, Z: > 0 } && offset.X < SIZE * columns && offset.Z < SIZE * rows;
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

    /// <summary>Adds a copy of the meadow. Every second copy is mirrored, so that the borders fit together.</summary>
    private static void AddCopy(List<Vector3> meadow, int column, int row, List<Vector3> triangles)
    {
        var mirror = new Vector3(column % 2 == 0 ? 1 : -1, 1, row % 2 == 0 ? 1 : -1);
        var position = new Vector3(column * SIZE, 0, row * SIZE);
        // Mirroring along one axis turns the triangles over, so their corners must be in the opposite order.
        bool isTurnedOver = mirror.X != mirror.Z;
        int second = isTurnedOver ? 2 : 1, third = isTurnedOver ? 1 : 2;
        for (int i = 0; i < meadow.Count; i += 3)
        {
            triangles.Add(meadow[i] * mirror + position);
            triangles.Add(meadow[i + second] * mirror + position);
            triangles.Add(meadow[i + third] * mirror + position);
        }
    }
}
