namespace Engine;

/// <summary>
/// A number of particles that a system emits at once. <see cref="Time"/> is in seconds after the system's start. The
/// burst is repeated <see cref="Repeats"/> times, every <see cref="Interval"/> seconds.
/// </summary>
public record struct ParticleBurst(float Time, FloatRange Count, int Repeats = 0, float Interval = 0)
{
    /// <summary>Returns how often the burst happens from one time (inclusive) to another (exclusive).</summary>
    internal readonly int CountWithin(double from, double to)
    {
        int count = 0;
        for (int i = 0; i <= Repeats; i++)
        {
            float time = Time + i * Interval;
            if (time >= from && time < to)
                count++;
        }
        return count;
    }
}
