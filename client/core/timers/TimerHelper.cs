namespace Kestrun;

/// <summary>The local wall clock.</summary>
public static class TimerHelper
{
    /// <summary>Milliseconds since the beginning of the year 1.</summary>
    public static long GetCurrMSeconds() => DateTime.Now.Ticks / TimeSpan.TicksPerMillisecond;

    public static long GetCurrSeconds() => DateTime.Now.Ticks / TimeSpan.TicksPerSecond;
}
