namespace Engine;

/// <summary>
/// A small random number generator of the kind "PCG". The same seed gives the same numbers on every machine.
/// </summary>
internal struct SeededRandom(int seed)
{
    private uint mState = (uint)seed * 747796405u + 2891336453u;

    /// <summary>Returns a number from 0 up to, but not including, 1.</summary>
    public float NextFloat()
    {
        mState = mState * 747796405u + 2891336453u;
        int shift = (int)(mState >> 28) + 4;
        uint mixed = ((mState >> shift) ^ mState) * 277803737u;
        uint random = (mixed >> 22) ^ mixed;
        // A float can hold 24 bits exactly.
        return (random >> 8) * (1f / (1 << 24));
    }

    public float NextFloat(FloatRange range) => range.Min == range.Max ? range.Min : range.Interpolate(NextFloat());

    /// <summary>Returns a random direction. All directions are equally likely.</summary>
    public Vector3 NextDirection()
    {
        float z = NextFloat() * 2 - 1, flat = MathF.Sqrt(1 - z * z);
        (float sin, float cos) = MathF.SinCos(NextFloat() * MathF.Tau);
        return new(cos * flat, sin * flat, z);
    }

    /// <summary>Returns a random point in a disc with radius 1. All points are equally likely.</summary>
    public Vector2 NextPointInDisc()
    {
        (float sin, float cos) = MathF.SinCos(NextFloat() * MathF.Tau);
        return new Vector2(cos, sin) * MathF.Sqrt(NextFloat());
    }
}
