namespace Engine;

/// <summary>Whether living particles follow the system or stay behind in the world.</summary>
public enum ParticleSpace { Local, World }

/// <summary>Many small moving pictures or meshes, simulated on the CPU and drawn in one call.</summary>
public sealed class ParticleSystem : EffectRenderer
{
    private const float GRAVITY = 9.81f, LONGEST_STEP = 1 / 30f, TO_RADIANS = MathF.PI / 180;

    private readonly Particles mParticles = new();
    private Dice mDice;
    private int mPlayedSeed;
    private double mTime;
    private float mOwed;
    /// <summary>None before the first step: whoever plays an effect may put it in its place afterwards.</summary>
    private Vector3? mLastPosition;
    private bool mEmits;

    /// <summary>Seconds of emission, until it stops or begins again.</summary>
    public float Duration { get; set; } = 5;
    public bool Loop { get; set; } = true;
    public bool PlayOnEnable { get; set; } = true;
    /// <summary>Seconds before the emission begins.</summary>
    public float Delay { get; set; }
    public float Speed { get; set; } = 1;
    public ParticleSpace Space { get; set; }
    /// <summary>The same one gives the same picture each time; 0 for another one with each start.</summary>
    public int Seed { get; set; }

    public int MaxParticles { get; set; } = 1000;
    /// <summary>Particles a second, and for each metre that the system moves.</summary>
    public float RateOverTime { get; set; } = 10;
    public float RateOverDistance { get; set; }
    public ParticleBurst[] Bursts { get; set; } = [];

    public ParticleShape Shape { get; set; } = ParticleShape.Cone;
    public float ShapeRadius { get; set; } = 1;
    /// <summary>How far a cone opens to each side, in degrees.</summary>
    public float ShapeAngle { get; set; } = 25;
    /// <summary>Of a box.</summary>
    public Vector3 ShapeSize { get; set; } = Vector3.One;

    public FloatRange StartLife { get; set; } = 5;
    public FloatRange StartSpeed { get; set; } = 5;
    public FloatRange StartSize { get; set; } = 1;
    /// <summary>Degrees, and degrees a second.</summary>
    public FloatRange StartAngle { get; set; }
    public FloatRange Spin { get; set; }
    /// <summary>Each particle takes one of them.</summary>
    public Color[] StartColors { get; set; } = [Color.White];

    /// <summary>Times the pull of the earth; negative ones rise.</summary>
    public float Gravity { get; set; }
    /// <summary>The part of its speed that a particle loses in a second.</summary>
    public float Drag { get; set; }
    /// <summary>Multiplies the colour, evenly spread from birth to death; none for no change.</summary>
    public Color[] ColorOverLife { get; set; } = [];
    /// <summary>Multiplies the size in the same way.</summary>
    public float[] SizeOverLife { get; set; } = [];

    /// <summary>Drawn for each particle in place of a picture that faces the camera.</summary>
    public Mesh? Mesh { get; set; }
    /// <summary>Lays pictures flat on the system's floor, where they would face the camera otherwise.</summary>
    public bool Flat { get; set; }
    /// <summary>Draws pictures out along their way by so many seconds of it, for sparks and rain.</summary>
    public float Stretch { get; set; }

    /// <summary>Seconds since the start.</summary>
    [NotCopied]
    public float Time { get => (float)mTime; set => mTime = value; }
    public int ParticleCount => mParticles.Count;
    public bool IsPaused { get; private set; }
    /// <summary>Something comes, or lives.</summary>
    public bool IsAlive => mEmits || mParticles.Count > 0;
    public bool IsPlaying => IsAlive && !IsPaused;

    public override Bounds Bounds
    {
        get
        {
            if (mParticles.Count == 0)
                return new(Transform.Position, default);
            Bounds box = mParticles.Bounds;
            if (Space == ParticleSpace.Local)
                box = box.Transform(Transform.LocalToWorld);
            return new(box.Center, box.Extents + new Vector3(ParticlePainter.ReachOf(this, mParticles.LargestSize)));
        }
    }

    /// <summary>Goes on after a pause; otherwise begins anew, and what still lives ages on.</summary>
    public void PlayEffect(bool withChildren = true) => ForAll(withChildren, static system =>
    {
        if (!system.IsPaused)
            system.Begin();
        system.IsPaused = false;
    });

    /// <summary>Nothing new comes; what lives ages on.</summary>
    public void StopEffect(bool withChildren = true) =>
        ForAll(withChildren, static system => system.mEmits = system.IsPaused = false);

    public void Pause(bool withChildren = true) =>
        ForAll(withChildren, static system => system.IsPaused = system.IsAlive);

    public void Clear(bool withChildren = true) => ForAll(withChildren, static system => system.mParticles.Clear());

    /// <summary>Lets so many seconds pass at once, from the start or from now, and pauses there.</summary>
    public void Simulate(float seconds, bool withChildren = true, bool restart = true) => ForAll(withChildren, system =>
    {
        if (restart)
        {
            system.mParticles.Clear();
            system.Begin(system.mPlayedSeed);
        }
        for (float left = seconds; left > 0; left -= LONGEST_STEP)
            system.Step(Math.Min(left, LONGEST_STEP));
        system.IsPaused = true;
    });

    internal override void Activated()
    {
        base.Activated();
        if (PlayOnEnable)
            Begin();
    }

    /// <summary>Effects are used again and again: nothing of the last time may show the next time.</summary>
    internal override void Deactivated()
    {
        base.Deactivated();
        mEmits = IsPaused = false;
        mParticles.Clear();
    }

    private protected override void Advance(float seconds)
    {
        if (!IsPaused && IsAlive)
            Step(seconds * Speed);
    }

    protected internal override void Collect(Camera camera, DrawList list)
    {
        if (MaterialOf(0) is not { } material || mParticles.Count == 0)
            return;
        list.Add(ParticlePainter.Paint(this, mParticles.Alive, camera, list), Bounds.Center, material, Order);
    }

    private void Begin() => Begin(Seed != 0 ? Seed : Random.Shared.Next());

    private void Begin(int seed)
    {
        mDice = new(mPlayedSeed = seed);
        mTime = 0;
        mOwed = 0;
        mLastPosition = null;
        mEmits = true;
    }

    private void Step(float seconds)
    {
        Vector3 pull = new(0, -GRAVITY * Gravity, 0);
        if (Space == ParticleSpace.Local && Gravity != 0)
            pull = Transform.InverseTransformDirection(pull);
        mParticles.Age(seconds, pull, Drag);
        if (mEmits)
            Emit(seconds);
    }

    private void Emit(float seconds)
    {
        double from = Math.Max(mTime - Delay, 0), to = mTime - Delay + seconds;
        mTime += seconds;
        Vector3 position = Transform.Position, way = position - (mLastPosition ?? position);
        if (to > 0)
        {
            double end = Loop ? to : Math.Min(to, Duration);
            mOwed += (float)Math.Max(end - from, 0) * RateOverTime + way.Length() * RateOverDistance;
            // Whoever was put to the other end of the world leaves no more on his way than there can be.
            int steady = (int)Math.Min(mOwed, MaxParticles - mParticles.Count);
            mOwed = float.IsFinite(mOwed) ? mOwed % 1 : 0;
            // Those that come one after the other begin along the way, each with its own age.
            for (int i = 0; i < steady; i++)
                Spawn((i + mDice.Roll()) / steady, seconds, way);
            foreach (ParticleBurst burst in Bursts)
                for (int i = CountOf(burst, from, end); i > 0; i--)
                    for (int left = (int)(mDice.Roll(burst.Count) + 0.5f); left > 0; left--)
                        Spawn(0, seconds, way);
        }
        mLastPosition = position;
        if (!Loop && to >= Duration)
            mEmits = false;
    }

    private int CountOf(in ParticleBurst burst, double from, double to)
    {
        if (!Loop || Duration <= 0)
            return burst.CountWithin(from, to);
        double start = from % Duration, end = start + to - from;
        return burst.CountWithin(start, Math.Min(end, Duration)) + burst.CountWithin(0, end - Duration);
    }

    /// <param name="part">How much of the step has passed since, from 0 to 1.</param>
    private void Spawn(float part, float seconds, Vector3 way)
    {
        if (mParticles.Count >= MaxParticles)
            return;
        (Vector3 place, Vector3 direction) = ParticleShapes.Pick(Shape, ShapeRadius, ShapeAngle, ShapeSize, ref mDice);
        Vector3 velocity = direction * mDice.Roll(StartSpeed);
        float size = mDice.Roll(StartSize);
        if (Space == ParticleSpace.World)
        {
            place = Transform.TransformPoint(place) - way * part;
            velocity = Transform.TransformVector(velocity);
            size *= ParticlePainter.ScaleOf(Transform.LocalToWorld);
        }
        float age = part * seconds;
        mParticles.Add(new Particle
        {
            Position = place + velocity * age,
            Velocity = velocity,
            Age = age,
            Life = mDice.Roll(StartLife),
            Size = size,
            Angle = mDice.Roll(StartAngle) * TO_RADIANS,
            Spin = mDice.Roll(Spin) * TO_RADIANS,
            Color = StartColors.Length == 0 ? Color.White : StartColors[(int)(mDice.Roll() * StartColors.Length)],
            Axis = Mesh is null ? default : mDice.Direction(),
        });
    }

    private void ForAll(bool withChildren, Action<ParticleSystem> call)
    {
        if (!withChildren)
        {
            call(this);
            return;
        }
        var systems = new List<ParticleSystem>();
        SceneObject.GetInChildren(systems, inactive: true);
        systems.ForEach(call);
    }
}
