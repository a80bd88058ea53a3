namespace Engine.Tests.Navigation;

/// <summary>Creates navigation meshes for tests. Their ground consists of squares with sides of one metre.</summary>
internal static class Ground
{
    /// <summary>The centre of the island in <see cref="CreateRough"/>, which can't be reached from other ground.</summary>
    public static readonly Vector3 IslandCenter = new(14, 0, 14);
    /// <summary>The distance from the centre of the island to the outer side of the moat around it.</summary>
    public const float MOAT_RADIUS = 5;
    /// <summary>
    /// The height of the terrace with a ramp in <see cref="CreateRough"/>. The terrace is the ground with x below -12 and
    /// z below -4.
    /// </summary>
    public const float TERRACE_HEIGHT = 2;

    /// <summary>Creates a flat square around the origin.</summary>
    public static NavMesh CreateFlat(int size, float radius = 0) => Bake(size, (_, _) => 0, radius);

    /// <summary>
    /// Creates a square of 40 × 40 metres around the origin, with walls, blocks, a terrace with a ramp, another one with
    /// steps, a hill, and an island behind a moat.
    /// </summary>
    public static NavMesh CreateRough(float radius = 0.3f) => Bake(40, GetRoughHeight, radius);

    /// <param name="getHeight">Returns the height of a point. Its arguments are the centre of a square, and the point;
    /// both are on the map. It returns NaN for squares without ground.</param>
    /// <param name="angle">The angle, in radians, by which the finished ground is turned around the origin.</param>
    public static NavMesh Bake(int size, Func<Vector2, Vector2, float> getHeight, float radius, float angle = 0)
    {
        var triangles = new List<Vector3>();
        for (int x = 0; x < size; x++)
            for (int z = 0; z < size; z++)
                AddSquare(triangles, new(x - size / 2, z - size / 2), getHeight);
        var rotation = Matrix4x4.CreateRotationY(angle);
        triangles = triangles.ConvertAll(corner => Vector3.Transform(corner, rotation));
        return NavBaker.Bake(triangles, new() { Radius = radius });
    }

    /// <summary>Returns a random point whose x and z differ from 0 by no more than the given distance.</summary>
    public static Vector3 GetRandomPoint(Random random, float maxDistance) =>
        new((random.NextSingle() * 2 - 1) * maxDistance, 0, (random.NextSingle() * 2 - 1) * maxDistance);

    private static void AddSquare(List<Vector3> triangles, Vector2 corner, Func<Vector2, Vector2, float> getHeight)
    {
        Vector2 center = corner + new Vector2(0.5f);
        Vector3 a = GetCorner(0, 0), b = GetCorner(0, 1), c = GetCorner(1, 1), d = GetCorner(1, 0);
        if (float.IsNaN(a.Y))
            return;
        triangles.AddRange([a, b, c, a, c, d]);

        Vector3 GetCorner(int x, int z)
        {
            Vector2 point = corner + new Vector2(x, z);
            return new(point.X, getHeight(center, point), point.Y);
        }
    }

    private static float GetRoughHeight(Vector2 center, Vector2 point)
    {
        float x = center.X, z = center.Y;
        // Walls with gates, and single blocks.
        if (z is > 4 and < 5 && x is < 8 and not (> -3 and < -1))
            return float.NaN;
        if (x is > -10 and < -9 && z is > 5 and not (> 12 and < 14))
            return float.NaN;
        bool isBlock = (int)(x + 100) % 4 == 0 && (int)(z + 100) % 3 == 0;
        if (isBlock && x is > 0 and < 18 && z is > -18 and < 4)
            return float.NaN;
        // The moat around the island.
        float distanceFromIsland = Vector2.Distance(center, new(IslandCenter.X, IslandCenter.Z));
        if (distanceFromIsland is > 3 and < MOAT_RADIUS)
            return float.NaN;
        // A terrace with a ramp, and one with steps.
        if (x < -12 && z < -4)
            return TERRACE_HEIGHT;
        if (x is < -6 && z is > -9 and < -6)
            return (-6 - point.X) / 3;
        if (x is > -11 and < -5 && z < -12)
            return 0.3f * (int)(-x - 4);
        // A hill.
        return x is > -9 and < 8 && z > 5 ? 1.5f * MathF.Sin(point.X / 3) * MathF.Sin((point.Y - 5) / 3) : 0;
    }
}
