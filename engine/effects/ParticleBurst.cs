namespace Engine;

/// <summary>Many particles at once, at a time after the system's start, and as often again as it says.</summary>
public record struct ParticleBurst(float Time, FloatRange Count, int Repeats = 0, float Interval = 0)
{
    /// <summary>How often it falls into a stretch of time, the start of which counts and the end doesn't.</summary>
    internal readonly int CountWithin(double from, double to)
    {
        int count = 0;
        for (int i = 0; i <= Repeats; i++)
            if (Time + i * Interval is var due && due >= from && due < to)
                count++;
        return count;
    }
}
