namespace Engine;

/// <summary>What counts as a direction and as the same place. Comparisons with <c>==</c> are exact.</summary>
public static class Vectors
{
    private const float SHORTEST = 1e-5f;

    /// <summary>The vector's direction with length 1; zero for one that hardly has a length.</summary>
    public static Vector3 Unit(Vector3 vector) =>
        vector.Length() is > SHORTEST and var length ? vector / length : Vector3.Zero;

    /// <summary>Whether two places differ by no more than rounding.</summary>
    public static bool AreSame(Vector3 a, Vector3 b) => Vector3.DistanceSquared(a, b) < SHORTEST * SHORTEST;
}
