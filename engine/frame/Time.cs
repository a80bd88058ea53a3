namespace Engine;

/// <summary>The engine's clocks, in seconds. Only the host advances them, so tests can set the time exactly.</summary>
public static class Time
{
    private const float MAX_SCALE = 100;
    /// <summary>The limits of <see cref="FixedDelta"/>, in seconds.</summary>
    private const float MIN_STEP = 0.001f, MAX_STEP = 1;

    /// <summary>
    /// The game time since the start. It is a double, because after many hours a float is no longer exact to the
    /// millisecond.
    /// </summary>
    public static double ExactNow { get; private set; }
    public static float Delta { get; private set; }
    /// <summary>
    /// The game time in seconds between two calls of <see cref="Behaviour.OnFixedStep"/>; 0 for no calls. Very small values
    /// aren't allowed, because a frame would then have more calls than it can finish.
    /// </summary>
    public static float FixedDelta
    {
        get;
        set
        {
            bool isValid = value is 0 or (>= MIN_STEP and <= MAX_STEP);
            if (!isValid)
            {
                throw new ArgumentOutOfRangeException(
                    nameof(value), value, $"A fixed step takes {MIN_STEP} to {MAX_STEP} seconds, or 0 for none.");
            }
            field = value;
        }
    }
    /// <summary>The speed of the game time: 1 is normal, 0 stops it. It can't be negative or NaN.</summary>
    public static float Scale
    {
        get;
        set
        {
            bool isValid = value is >= 0 and <= MAX_SCALE;
            if (!isValid)
            {
                throw new ArgumentOutOfRangeException(
                    nameof(value), value, $"The time scale must be between 0 and {MAX_SCALE}.");
            }
            field = value;
        }
    }
    public static double RealNow { get; private set; }
    public static float RealDelta { get; private set; }
    public static int Frame { get; private set; }
    /// <summary>The frame rate that the host tries to reach; 0 for as many frames as possible.</summary>
    public static int TargetRate { get; set; }

    static Time() => Reset();

    /// <param name="realSeconds">The real time since the last frame.</param>
    /// <param name="gameSeconds">The part of the real time that counts for the game, before it is multiplied with
    /// <see cref="Scale"/>.</param>
    internal static void Advance(float realSeconds, float gameSeconds)
    {
        Frame++;
        RealDelta = realSeconds;
        RealNow += realSeconds;
        Delta = gameSeconds * Scale;
        ExactNow += Delta;
    }

    internal static void Reset()
    {
        ExactNow = RealNow = 0;
        Delta = RealDelta = 0;
        Frame = 0;
        Scale = 1;
        FixedDelta = 0.02f;
        TargetRate = 30;
    }
}
