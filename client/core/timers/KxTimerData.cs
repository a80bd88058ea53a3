namespace Kestrun;

/// <summary>A timer that waits for its time.</summary>
public abstract class KxTimerData
{
    public uint timerId { get; set; }
    /// <summary>Milliseconds between calls; 0 and less for a single one.</summary>
    public int interval { get; set; }
    /// <summary>When it is due, in milliseconds of the scheduler's clock.</summary>
    public ulong nextTick { get; set; }

    /// <summary>A handler of another shape than the timer's counts as none.</summary>
    public abstract Delegate? action { get; set; }

    public abstract void DoAction();
}
