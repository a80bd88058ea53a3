namespace Kestrun;

/// <summary>
/// The device's clock in UTC. Use it for periods in which no frames run or the device sleeps. For everything else use
/// <see cref="Engine.Time.RealNow"/>, which doesn't change when the user sets the clock.
/// </summary>
public static class TimerHelper
{
    /// <summary>Returns the milliseconds since the beginning of the year 1.</summary>
    [Given] public static long GetCurrMSeconds() => DateTime.UtcNow.Ticks / TimeSpan.TicksPerMillisecond;

    public static long GetCurrSeconds() => DateTime.UtcNow.Ticks / TimeSpan.TicksPerSecond;
}
