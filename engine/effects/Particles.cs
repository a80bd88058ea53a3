namespace Engine;

internal struct Particle
{
    public Vector3 Position, Velocity;
    public float Age, Life, Size, Angle, Spin;
    public Color Color;
    /// <summary>The axis around which a mesh particle rotates.</summary>
    public Vector3 Axis;
}

/// <summary>The living particles of a system, the oldest first.</summary>
internal sealed class Particles
{
    private Particle[] mAll = [];
    /// <summary>The corners of the box around the centres of all particles.</summary>
    private Vector3 mMin, mMax;

    public int Count { get; private set; }
    public ReadOnlySpan<Particle> Alive => mAll.AsSpan(0, Count);
    /// <summary>The box around the centres of all particles.</summary>
    public Bounds Bounds => Count == 0 ? default : Bounds.FromMinMax(mMin, mMax);
    public float MaxSize { get; private set; }

    public void Clear()
    {
        Count = 0;
        MaxSize = 0;
    }

    public void Add(in Particle particle)
    {
        if (Count == mAll.Length)
            Array.Resize(ref mAll, Math.Max(16, Count * 2));
        bool isFirst = Count == 0;
        mMin = isFirst ? particle.Position : Vector3.Min(mMin, particle.Position);
        mMax = isFirst ? particle.Position : Vector3.Max(mMax, particle.Position);
        MaxSize = Math.Max(MaxSize, particle.Size);
        mAll[Count] = particle;
        Count++;
    }

    /// <summary>Advances all particles by one step, and removes those at the end of their life.</summary>
    /// <param name="drag">The part of its speed that a particle loses per second, from 0 to 1.</param>
    public void Advance(float seconds, Vector3 acceleration, float drag)
    {
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        Vector3 velocityChange = acceleration * seconds;
        float speedFactor = MathF.Pow(1 - Math.Clamp(drag, 0, 1), seconds);
        int remainingCount = 0;
        for (int i = 0; i < Count; i++)
        {
            ref Particle particle = ref mAll[i];
            particle.Age += seconds;
            if (particle.Age >= particle.Life)
                continue;
            particle.Velocity = (particle.Velocity + velocityChange) * speedFactor;
            particle.Position += particle.Velocity * seconds;
            particle.Angle += particle.Spin * seconds;
            min = Vector3.Min(min, particle.Position);
            max = Vector3.Max(max, particle.Position);
            if (remainingCount != i)
                mAll[remainingCount] = particle;
            remainingCount++;
        }
        Count = remainingCount;
        mMin = min;
        mMax = max;
        if (Count == 0)
            MaxSize = 0;
    }
}
