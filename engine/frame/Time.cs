namespace Engine;

/// <summary>The engine's clocks, all set by the host, so that a test can hold them in its hand. Seconds.</summary>
public static class Time
{
    private const float FASTEST = 100;
    private const float SHORTEST_STEP = 0.001f, LONGEST_STEP = 1;

    /// <summary>Since the start, scaled. Points in time are no floats: one of many hours has no milliseconds.</summary>
    public static double ExactNow { get; private set; }
    public static float Delta { get; private set; }
    /// <summary>From one fixed step to the next; 0 for no such steps. With shorter ones no frame would end.</summary>
    public static float FixedDelta
    {
        get;
        set => field = value is 0 or >= SHORTEST_STEP and <= LONGEST_STEP
            ? value
            : throw new ArgumentOutOfRangeException(
                nameof(value), value, $"A fixed step takes {SHORTEST_STEP} to {LONGEST_STEP} seconds, or 0 for none.");
    }
    /// <summary>How fast played time goes: 1 as usual, 0 for none. It never goes back, nor to no number at all.</summary>
    public static float Scale
    {
        get;
        set => field = value is >= 0 and <= FASTEST
            ? value
            : throw new ArgumentOutOfRangeException(nameof(value), value, $"Time goes 0 to {FASTEST} times as fast as usual.");
    }
    public static double RealNow { get; private set; }
    public static float RealDelta { get; private set; }
    public static int Frame { get; private set; }
    /// <summary>Frames a second that the host aims for; 0 for as many as it can.</summary>
    public static int TargetRate { get; set; }

    static Time() => Reset();

    /// <param name="real">What passed on the real clock.</param>
    /// <param name="played">What the game sees of it, before scaling.</param>
    internal static void Advance(float real, float played)
    {
        Frame++;
        RealDelta = real;
        RealNow += real;
        Delta = played * Scale;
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
