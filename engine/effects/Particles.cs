namespace Engine;

internal struct Particle
{
    public Vector3 Position, Velocity;
    public float Age, Life, Size, Angle, Spin;
    public Color Color;
    /// <summary>About which a mesh tumbles.</summary>
    public Vector3 Axis;
}

/// <summary>The living particles of a system, the oldest first.</summary>
internal sealed class Particles
{
    private Particle[] mAll = [];
    private Vector3 mMin, mMax;

    public int Count { get; private set; }
    public ReadOnlySpan<Particle> Alive => mAll.AsSpan(0, Count);
    /// <summary>Around their centres.</summary>
    public Bounds Bounds => Count == 0 ? default : Bounds.FromMinMax(mMin, mMax);
    public float LargestSize { get; private set; }

    public void Clear()
    {
        Count = 0;
        LargestSize = 0;
    }

    public void Add(in Particle particle)
    {
        if (Count == mAll.Length)
            Array.Resize(ref mAll, Math.Max(16, Count * 2));
        mAll[Count++] = particle;
        LargestSize = Math.Max(LargestSize, particle.Size);
        mMin = Count == 1 ? particle.Position : Vector3.Min(mMin, particle.Position);
        mMax = Count == 1 ? particle.Position : Vector3.Max(mMax, particle.Position);
    }

    /// <summary>Moves all of them on; those at the end of their life go.</summary>
    /// <param name="drag">The part of its speed that a particle loses in a second.</param>
    public void Age(float seconds, Vector3 acceleration, float drag)
    {
        Vector3 min = new(float.MaxValue), max = new(float.MinValue), gain = acceleration * seconds;
        float kept = MathF.Pow(1 - Math.Clamp(drag, 0, 1), seconds);
        int left = 0;
        for (int i = 0; i < Count; i++)
        {
            ref Particle particle = ref mAll[i];
            particle.Age += seconds;
            if (particle.Age >= particle.Life)
                continue;
            particle.Velocity = (particle.Velocity + gain) * kept;
            particle.Position += particle.Velocity * seconds;
            particle.Angle += particle.Spin * seconds;
            min = Vector3.Min(min, particle.Position);
            max = Vector3.Max(max, particle.Position);
            if (left != i)
                mAll[left] = particle;
            left++;
        }
        Count = left;
        (mMin, mMax) = (min, max);
        if (Count == 0)
            LargestSize = 0;
    }
}
