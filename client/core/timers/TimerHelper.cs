namespace Kestrun;

/// <summary>
/// The device's clock, for spans in which no frames run or the device sleeps. It is UTC, which knows no summer time. For
/// everything else there is <see cref="Engine.Time.RealNow"/>, which nobody can set.
/// </summary>
public static class TimerHelper
{
    /// <summary>Milliseconds since the beginning of the year 1.</summary>
    [Given] public static long GetCurrMSeconds() => DateTime.UtcNow.Ticks / TimeSpan.TicksPerMillisecond;

    public static long GetCurrSeconds() => DateTime.UtcNow.Ticks / TimeSpan.TicksPerSecond;
}
