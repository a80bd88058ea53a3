namespace Engine;

/// <summary>Whether living particles move with the system or stay where they are in the world.</summary>
public enum ParticleSpace { Local, World }

/// <summary>Many small moving images or meshes, simulated on the CPU and drawn in one call.</summary>
public sealed class ParticleSystem : EffectRenderer
{
    /// <summary>The earth's gravity in metres per second, per second.</summary>
    private const float GRAVITY = 9.81f;
    /// <summary>The longest step of <see cref="Simulate"/>, in seconds.</summary>
    private const float MAX_STEP = 1 / 30f;
    private const float TO_RADIANS = MathF.PI / 180;

    private readonly Particles mParticles = new();
    private SeededRandom mRandom;
    private int mCurrentSeed;
    private double mTime;
    /// <summary>
    /// The part of the next particle that is already due. For example, it grows by 0.1 in a step of 0.01 seconds if the
    /// rate is 10 particles per second.
    /// </summary>
    private float mPendingParticles;
    /// <summary>
    /// The position of the system in the last step. Null before the first step, because callers may start an effect
    /// first and move it to its place afterwards.
    /// </summary>
    private Vector3? mLastPosition;
    private bool mIsEmitting;

    /// <summary>
    /// How many seconds the system emits particles before it stops or, with <see cref="Loop"/>, starts again.
    /// </summary>
    public float Duration { get; set; } = 5;
    public bool Loop { get; set; } = true;
    public bool PlayOnEnable { get; set; } = true;
    /// <summary>Seconds before the emission begins.</summary>
    public float Delay { get; set; }
    public float Speed { get; set; } = 1;
    public ParticleSpace Space { get; set; }
    /// <summary>
    /// The seed of the random numbers. The same seed always gives the same effect; 0 uses a new one for each start.
    /// </summary>
    public int Seed { get; set; }

    public int MaxParticles { get; set; } = 1000;
    /// <summary>The number of new particles per second.</summary>
    public float RateOverTime { get; set; } = 10;
    /// <summary>The number of new particles for each metre that the system moves.</summary>
    public float RateOverDistance { get; set; }
    public ParticleBurst[] Bursts { get; set; } = [];

    public ParticleShape Shape { get; set; } = ParticleShape.Cone;
    public float ShapeRadius { get; set; } = 1;
    /// <summary>The angle between a cone's axis and its side, in degrees.</summary>
    public float ShapeAngle { get; set; } = 25;
    /// <summary>
    /// The size of the area in which particles start, for <see cref="ParticleShape.Box"/>. Other shapes ignore it.
    /// </summary>
    public Vector3 ShapeSize { get; set; } = Vector3.One;

    public FloatRange StartLife { get; set; } = 5;
    public FloatRange StartSpeed { get; set; } = 5;
    public FloatRange StartSize { get; set; } = 1;
    /// <summary>The rotation of new particles, in degrees.</summary>
    public FloatRange StartAngle { get; set; }
    /// <summary>How fast particles rotate, in degrees per second.</summary>
    public FloatRange Spin { get; set; }
    /// <summary>Each particle starts with a random one of these colours.</summary>
    public Color[] StartColors { get; set; } = [Color.White];

    /// <summary>A multiple of the earth's gravity. With a negative value, particles rise.</summary>
    public float Gravity { get; set; }
    /// <summary>The part of its speed that a particle loses per second, from 0 to 1.</summary>
    public float Drag { get; set; }
    /// <summary>
    /// Factors for a particle's colour, spread evenly over its life. An empty list leaves the colour unchanged.
    /// </summary>
    public Color[] ColorOverLife { get; set; } = [];
    /// <summary>
    /// Factors for a particle's size, spread evenly over its life. An empty list leaves the size unchanged.
    /// </summary>
    public float[] SizeOverLife { get; set; } = [];

    /// <summary>If set, each particle is drawn as this mesh instead of a square that faces the camera.</summary>
    public Mesh? Mesh { get; set; }
    /// <summary>True if particles lie flat in the system's horizontal plane instead of facing the camera.</summary>
    public bool Flat { get; set; }
    /// <summary>
    /// Stretches particles along their direction of movement, for example for sparks and rain. Each particle becomes
    /// longer by the distance that it flies in this many seconds.
    /// </summary>
    public float Stretch { get; set; }

    /// <summary>The time since the effect was started, in seconds. It includes the <see cref="Delay"/>.</summary>
    [NotCopied]
    public float Time { get => (float)mTime; set => mTime = value; }
    public int ParticleCount => mParticles.Count;
    public bool IsPaused { get; private set; }
    /// <summary>True if the system is still emitting particles or has living ones.</summary>
    public bool IsAlive => mIsEmitting || mParticles.Count > 0;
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
            return new(box.Center, box.Extents + new Vector3(ParticleGeometry.GetMaxRadius(this, mParticles.MaxSize)));
        }
    }

    /// <summary>Continues after a pause. Otherwise starts the emission again; existing particles live on.</summary>
    public void PlayEffect(bool withChildren = true) => ForEachSystem(withChildren, static system =>
    {
        if (!system.IsPaused)
            system.StartEmission();
        system.IsPaused = false;
    });

    /// <summary>Stops the emission. Existing particles live on.</summary>
    public void StopEffect(bool withChildren = true) =>
        ForEachSystem(withChildren, static system => system.mIsEmitting = system.IsPaused = false);

    public void Pause(bool withChildren = true) =>
        ForEachSystem(withChildren, static system => system.IsPaused = system.IsAlive);

    public void Clear(bool withChildren = true) => ForEachSystem(withChildren, static system => system.mParticles.Clear());

    /// <summary>
    /// Advances the effect by some seconds at once, from its start or from its current state, and pauses it there.
    /// </summary>
    public void Simulate(float seconds, bool withChildren = true, bool restart = true) => ForEachSystem(withChildren, system =>
    {
        if (restart)
        {
            system.mParticles.Clear();
            // With the same random numbers, the particles are the same as at the last start.
            system.StartEmission(system.mCurrentSeed);
        }
        for (float remaining = seconds; remaining > 0; remaining -= MAX_STEP)
            system.AdvanceParticles(Math.Min(remaining, MAX_STEP));
        system.IsPaused = true;
    });

    internal override void OnActivated()
    {
        base.OnActivated();
        if (PlayOnEnable)
            StartEmission();
    }

    /// <summary>
    /// Stops the effect and removes its particles. Effects are reused, so no particle may remain for the next use.
    /// </summary>
    internal override void OnDeactivated()
    {
        base.OnDeactivated();
        mIsEmitting = IsPaused = false;
        mParticles.Clear();
    }

    private protected override void Advance(float seconds)
    {
        if (!IsPaused && IsAlive)
            AdvanceParticles(seconds * Speed);
    }

    protected internal override void AddToDrawList(Camera camera, DrawList list)
    {
        if (GetMaterial(0) is not { } material || mParticles.Count == 0)
            return;
        DrawShape shape = ParticleGeometry.CreateShape(this, mParticles.Alive, camera, list);
        list.Add(shape, Bounds.Center, material, Order);
    }

    private void StartEmission() => StartEmission(Seed != 0 ? Seed : Random.Shared.Next());

    private void StartEmission(int seed)
    {
        mCurrentSeed = seed;
        mRandom = new(seed);
        mTime = 0;
        mPendingParticles = 0;
        mLastPosition = null;
        mIsEmitting = true;
    }

    private void AdvanceParticles(float seconds)
    {
        Vector3 gravity = new(0, -GRAVITY * Gravity, 0);
        if (Space == ParticleSpace.Local && Gravity != 0)
            gravity = Transform.InverseTransformDirection(gravity);
        mParticles.Advance(seconds, gravity, Drag);
        if (mIsEmitting)
            Emit(seconds);
    }

    /// <summary>Emits the particles that are due in a step of the given length.</summary>
    private void Emit(float seconds)
    {
        // The emission time at the start and at the end of the step. It begins after the delay.
        double from = Math.Max(mTime - Delay, 0), to = mTime - Delay + seconds;
        mTime += seconds;
        Vector3 position = Transform.Position;
        Vector3 movement = position - (mLastPosition ?? position);
        if (to > 0)
        {
            double end = Loop ? to : Math.Min(to, Duration);
            EmitSteadily((float)Math.Max(end - from, 0), seconds, movement);
            foreach (ParticleBurst burst in Bursts)
                EmitBursts(burst, CountBursts(burst, from, end), seconds, movement);
        }
        mLastPosition = position;
        if (!Loop && to >= Duration)
            mIsEmitting = false;
    }

    /// <summary>Emits particles for the time that has passed and for the distance that the system has moved.</summary>
    /// <param name="emissionTime">The part of the step in which the system emits particles, in seconds.</param>
    private void EmitSteadily(float emissionTime, float seconds, Vector3 movement)
    {
        mPendingParticles += emissionTime * RateOverTime + movement.Length() * RateOverDistance;
        // If the system was moved across the whole scene, it must not emit more particles than its maximum.
        int count = (int)Math.Min(mPendingParticles, MaxParticles - mParticles.Count);
        mPendingParticles = float.IsFinite(mPendingParticles) ? mPendingParticles % 1 : 0;
        // Spread the new particles along the path that the system has moved in this step, each with its own age.
        for (int i = 0; i < count; i++)
            Spawn((i + mRandom.NextFloat()) / count, seconds, movement);
    }

    private void EmitBursts(in ParticleBurst burst, int burstCount, float seconds, Vector3 movement)
    {
        for (int i = 0; i < burstCount; i++)
        {
            int particleCount = (int)(mRandom.NextFloat(burst.Count) + 0.5f);
            for (int j = 0; j < particleCount; j++)
                Spawn(ageInSteps: 0, seconds, movement);
        }
    }

    /// <summary>Returns how often a burst happens between two times of the emission.</summary>
    private int CountBursts(in ParticleBurst burst, double from, double to)
    {
        if (!Loop || Duration <= 0)
            return burst.CountWithin(from, to);
        // The step may contain the end of one loop and the start of the next.
        double start = from % Duration, end = start + to - from;
        return burst.CountWithin(start, Math.Min(end, Duration)) + burst.CountWithin(0, end - Duration);
    }

    /// <summary>Adds a particle, unless there are too many already.</summary>
    /// <param name="ageInSteps">
    /// How long ago the particle started, as a part of the current step: from 0 (now) to 1 (at the start of the step).
    /// </param>
    /// <param name="seconds">The length of the step.</param>
    /// <param name="movement">How far the system has moved in the step.</param>
    private void Spawn(float ageInSteps, float seconds, Vector3 movement)
    {
        if (mParticles.Count >= MaxParticles)
            return;
        (Vector3 position, Vector3 direction) =
            ParticleShapes.GetRandomStart(Shape, ShapeRadius, ShapeAngle, ShapeSize, ref mRandom);
        Vector3 velocity = direction * mRandom.NextFloat(StartSpeed);
        float size = mRandom.NextFloat(StartSize);
        if (Space == ParticleSpace.World)
        {
            // The system was further back on its path when the particle started.
            position = Transform.TransformPoint(position) - movement * ageInSteps;
            velocity = Transform.TransformVector(velocity);
            size *= ParticleGeometry.GetMeanScale(Transform.LocalToWorld);
        }
        float age = ageInSteps * seconds;
        mParticles.Add(new Particle
        {
            Position = position + velocity * age,
            Velocity = velocity,
            Age = age,
            Life = mRandom.NextFloat(StartLife),
            Size = size,
            Angle = mRandom.NextFloat(StartAngle) * TO_RADIANS,
            Spin = mRandom.NextFloat(Spin) * TO_RADIANS,
            Color = GetRandomStartColor(),
            Axis = Mesh is null ? default : mRandom.NextDirection(),
        });
    }

    private Color GetRandomStartColor()
    {
        if (StartColors.Length == 0)
            return Color.White;
        int index = (int)(mRandom.NextFloat() * StartColors.Length);
        return StartColors[index];
    }

    /// <summary>Calls an action for this system or, with children, for all systems on this object and below it.</summary>
    private void ForEachSystem(bool withChildren, Action<ParticleSystem> action)
    {
        if (!withChildren)
        {
            action(this);
            return;
        }
        var systems = new List<ParticleSystem>();
        SceneObject.GetInChildren(systems, inactive: true);
        systems.ForEach(action);
    }
}
