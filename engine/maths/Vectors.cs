namespace Engine;

/// <summary>Compares vectors with a small tolerance. The operator <c>==</c> compares them exactly.</summary>
public static class Vectors
{
    private const float MIN_LENGTH = 1e-5f;

    /// <summary>Returns a vector with the same direction and length 1; zero if the vector has almost no length.</summary>
    public static Vector3 NormalizeOrZero(Vector3 vector)
    {
        float length = vector.Length();
        return length > MIN_LENGTH ? vector / length : Vector3.Zero;
    }

    /// <summary>True if two positions only differ by rounding errors.</summary>
    public static bool AreClose(Vector3 a, Vector3 b) => Vector3.DistanceSquared(a, b) < MIN_LENGTH * MIN_LENGTH;
}
