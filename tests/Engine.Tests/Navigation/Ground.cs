namespace Engine.Tests.Navigation;

/// <summary>Makes ground to walk on, out of square metres.</summary>
internal static class Ground
{
    /// <summary>A flat square around the origin.</summary>
    public static NavMesh Flat(int size, float radius = 0) => Bake(size, (_, _) => 0, radius);

    /// <summary>
    /// 40 × 40 metres with walls, two terraces, of which one has a ramp, steps, a hill, and an island behind a moat.
    /// </summary>
    public static NavMesh Rough(float radius = 0.3f) => Bake(40, HeightOf, radius);

    /// <param name="height">The height above a point of a square metre; NaN where there is no ground.</param>
    /// <param name="turn">Radians by which all of it is turned about its middle.</param>
    public static NavMesh Bake(int size, Func<Vector2, Vector2, float> height, float radius, float turn = 0)
    {
        var triangles = new List<Vector3>();
        for (int x = 0; x < size; x++)
            for (int z = 0; z < size; z++)
                AddSquare(triangles, new(x - size / 2, z - size / 2), height);
        var turned = Matrix4x4.CreateRotationY(turn);
        triangles = triangles.ConvertAll(corner => Vector3.Transform(corner, turned));
        return NavBaker.Bake(triangles, new() { Radius = radius });
    }

    public static Vector3 RandomPoint(Random random, float reach) =>
        new((random.NextSingle() * 2 - 1) * reach, 0, (random.NextSingle() * 2 - 1) * reach);

    private static void AddSquare(List<Vector3> triangles, Vector2 corner, Func<Vector2, Vector2, float> height)
    {
        Vector2 center = corner + new Vector2(0.5f);
        Vector3 a = At(0, 0), b = At(0, 1), c = At(1, 1), d = At(1, 0);
        if (float.IsNaN(a.Y))
            return;
        triangles.AddRange([a, b, c, a, c, d]);

        Vector3 At(int x, int z)
        {
            Vector2 place = corner + new Vector2(x, z);
            return new(place.X, height(center, place), place.Y);
        }
    }

    private static float HeightOf(Vector2 center, Vector2 place)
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
        // An island.
        float moat = Vector2.Distance(center, new(14, 14));
        if (moat is > 3 and < 5)
            return float.NaN;
        // A terrace with a ramp, and one with steps.
        if (x < -12 && z < -4)
            return 2;
        if (x is < -6 && z is > -9 and < -6)
            return (-6 - place.X) / 3;
        if (x is > -11 and < -5 && z < -12)
            return 0.3f * (int)(-x - 4);
        // A hill.
        return x is > -9 and < 8 && z > 5 ? 1.5f * MathF.Sin(place.X / 3) * MathF.Sin((place.Y - 5) / 3) : 0;
    }
}
