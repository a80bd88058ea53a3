namespace Kestrun;

/// <summary>Base class of the timers of the <see cref="Game.TimerManager"/>.</summary>
public abstract class KxTimerData
{
    public uint timerId { get; set; }
    /// <summary>The time between two calls in milliseconds. 0 or less for a single call.</summary>
    public int interval { get; set; }
    /// <summary>
    /// The time of the next call, in milliseconds since the <see cref="Game.TimerManager"/> started its clock.
    /// </summary>
    public ulong nextTick { get; set; }

    /// <summary>
    /// The handler that the timer calls. A handler with other parameters than the timer's is stored as null.
    /// </summary>
    public abstract Delegate? action { get; set; }

    public abstract void DoAction();
}
