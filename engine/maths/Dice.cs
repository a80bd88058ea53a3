namespace Engine;

/// <summary>A small source of random numbers that gives the same ones for the same seed, on every machine.</summary>
internal struct Dice(int seed)
{
    private uint mState = (uint)seed * 747796405u + 2891336453u;

    /// <summary>From 0 up to 1.</summary>
    public float Roll()
    {
        mState = mState * 747796405u + 2891336453u;
        uint mixed = (mState >> (int)(mState >> 28) + 4 ^ mState) * 277803737u;
        return ((mixed >> 22 ^ mixed) >> 8) * (1f / (1 << 24));
    }

    public float Roll(FloatRange range) => range.Min == range.Max ? range.Min : range.At(Roll());

    /// <summary>A direction, each as likely as any other.</summary>
    public Vector3 Direction()
    {
        float z = Roll() * 2 - 1, flat = MathF.Sqrt(1 - z * z);
        (float sin, float cos) = MathF.SinCos(Roll() * MathF.Tau);
        return new(cos * flat, sin * flat, z);
    }

    /// <summary>A point in a disc of radius 1, each place as likely as any other.</summary>
    public Vector2 InDisc()
    {
        (float sin, float cos) = MathF.SinCos(Roll() * MathF.Tau);
        return new Vector2(cos, sin) * MathF.Sqrt(Roll());
    }
}
