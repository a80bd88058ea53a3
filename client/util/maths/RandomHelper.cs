namespace Kestrun;

/// <summary>The client's one random generator, and draws that a seed decides alone. Main thread only.</summary>
public static class RandomHelper
{
    /// <summary>The smallest step of the seeded fractions.</summary>
    private const float FRACTION = 0.0001f;
    private const float FRACTIONS = 10000;

    /// <summary>Nobody replaces it but who wants to see the same happen again.</summary>
    public static Random globalRandom { get; set; } = CreateRandom();

    /// <summary>A generator seeded by the clock.</summary>
    public static Random CreateRandom()
    {
        long ticks = DateTime.Now.Ticks;
        return new Random((int)ticks | (int)(ticks >> 32));
    }

    /// <summary>From 0 up to 1.</summary>
    public static float RandomFloat() => (float)globalRandom.NextDouble();

    /// <summary>
    /// From <paramref name="min"/> up to <paramref name="max"/>; the maximum where there is no range.
    /// </summary>
    public static float RandomFloat(float max, float min = 0) => max > min ? (max - min) * RandomFloat() + min : max;

    /// <summary>Any integer from 0 up, or of either sign.</summary>
    public static int RandomInt(bool positive = true)
    {
        bool negative = !positive && globalRandom.Next() % 2 != 0;
        int magnitude = globalRandom.Next();
        return negative ? -magnitude : magnitude;
    }

    /// <summary>
    /// From <paramref name="min"/> up to below <paramref name="max"/>; the minimum where there is no range.
    /// </summary>
    public static int RandomInt(int max, int min = 0) => min < max ? globalRandom.Next(min, max) : min;

    [Given] public static bool RandomBool() => RandomInt(2, 0) != 0;

    /// <summary>
    /// Draws an integer from <paramref name="min"/> up to below <paramref name="max"/> out of the middle digits of the
    /// seed's square. Every device must draw the same for the same seed, so the precision of each step is part of the
    /// rule.
    /// </summary>
    /// <returns>-1 for bounds that are negative or the wrong way round.</returns>
    public static int RandomIntA(int seed, int max, int min = 0)
    {
        if (min < 0 || max < min)
            return -1;
        if (max == min)
            return min;

        if (seed < max)
            seed += max;
        float digits = MathF.Floor((float)Math.Log10((float)seed) + 1);
        float half = MathF.Floor(digits * 0.5f);
        double square = (long)seed * seed;
        int middle = (int)Math.Floor(square / Math.Pow(10, half) % Math.Pow(10, digits));
        return min + middle % (max - min);
    }

    /// <summary>
    /// A seeded fraction in steps of 0.0001; -0.0001 where <see cref="RandomIntA"/> refuses the bounds.
    /// </summary>
    public static float RandomFloatA(int seed, float max, float min = 0) =>
        RandomIntA(seed, (int)MathF.Floor(max * FRACTIONS), (int)MathF.Floor(min * FRACTIONS)) * FRACTION;
}
