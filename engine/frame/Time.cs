namespace Engine;

/// <summary>The engine's clocks, all set by the host, so that a test can hold them in its hand. Seconds.</summary>
public static class Time
{
    /// <summary>Since the start, scaled.</summary>
    public static float Now { get; internal set; }
    public static float Delta { get; internal set; }
    public static float FixedDelta { get; set; } = 0.02f;
    public static float Scale { get; set; } = 1;
    public static double RealNow { get; internal set; }
    public static float RealDelta { get; internal set; }
    public static int Frame { get; internal set; }
    /// <summary>Frames a second that the host aims for; 0 for as many as it can.</summary>
    public static int TargetRate { get; set; } = 30;
}
