namespace Kestrun;

/// <summary>
/// Returns random numbers from a generator that the whole client shares, or numbers that depend only on a seed. The
/// class can only be used on the main thread.
/// </summary>
public static class RandomHelper
{
    /// <summary>The smallest difference between two numbers that <see cref="RandomFloatA"/> can return.</summary>
    private const float FRACTION_STEP = 0.0001f;
    private const float STEPS_PER_UNIT = 10000;

    /// <summary>
    /// The generator that the whole client shares. Replace it only to repeat the same random numbers.
    /// </summary>
    public static Random globalRandom { get; set; } = CreateRandom();

    /// <summary>Creates a generator whose seed is the current time.</summary>
    public static Random CreateRandom()
    {
        long ticks = DateTime.Now.Ticks;
        return new Random((int)ticks | (int)(ticks >> 32));
    }

    /// <summary>Returns a random number from 0 to 1.</summary>
    public static float RandomFloat() => (float)globalRandom.NextDouble();

    /// <summary>
    /// Returns a random number from <paramref name="min"/> to <paramref name="max"/>. Returns the maximum if it isn't
    /// above the minimum.
    /// </summary>
    public static float RandomFloat(float max, float min = 0) => max > min ? (max - min) * RandomFloat() + min : max;

    /// <summary>Returns any random integer. It can be negative only if <paramref name="positive"/> is false.</summary>
    public static int RandomInt(bool positive = true)
    {
        bool negative = !positive && globalRandom.Next() % 2 != 0;
        int magnitude = globalRandom.Next();
        return negative ? -magnitude : magnitude;
    }

    /// <summary>
    /// Returns a random integer that is at least <paramref name="min"/> and less than <paramref name="max"/>. Returns
    /// the minimum if there is no such integer.
    /// </summary>
    public static int RandomInt(int max, int min = 0) => min < max ? globalRandom.Next(min, max) : min;

    [Given] public static bool RandomBool() => RandomInt(2, 0) != 0;

    /// <summary>
    /// Returns an integer that depends only on the seed. It is at least <paramref name="min"/> and less than
    /// <paramref name="max"/>, and is calculated from the middle digits of the seed's square. Every device must get the
    /// same result, so don't change the number type of any step.
    /// </summary>
    /// <returns>-1 if the minimum is negative or above the maximum.</returns>
    public static int RandomIntA(int seed, int max, int min = 0)
    {
        if (min < 0 || max < min)
            return -1;
        if (max == min)
            return min;

        // The middle digits of the seed's square look random. The square of a small seed wouldn't have enough digits.
        if (seed < max)
            seed += max;
        float digits = MathF.Floor((float)Math.Log10((float)seed) + 1);
        float halfOfDigits = MathF.Floor(digits * 0.5f);
        double square = (long)seed * seed;
        int middleOfSquare = (int)Math.Floor(square / Math.Pow(10, halfOfDigits) % Math.Pow(10, digits));
        return min + middleOfSquare % (max - min);
    }

    /// <summary>
    /// Returns a number that depends only on the seed, in steps of 0.0001. Returns -0.0001 if <see cref="RandomIntA"/>
    /// doesn't accept the bounds.
    /// </summary>
    public static float RandomFloatA(int seed, float max, float min = 0)
    {
        int maxSteps = (int)MathF.Floor(max * STEPS_PER_UNIT);
        int minSteps = (int)MathF.Floor(min * STEPS_PER_UNIT);
        return RandomIntA(seed, maxSteps, minSteps) * FRACTION_STEP;
    }
}
