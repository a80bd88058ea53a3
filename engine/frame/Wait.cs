namespace Engine;

/// <summary>
/// An object that a routine yields to wait for something other than the next frame. It can be stored and yielded
/// several times.
/// </summary>
public sealed class Wait
{
    /// <summary>
    /// The time in seconds by which each wait ends early. Frame times are rounded, so a wait could otherwise take one
    /// frame too many.
    /// </summary>
    private const double ROUNDING = 1e-5;

    private readonly float mSeconds;

    private Wait(float seconds) => mSeconds = seconds;

    /// <summary>
    /// Waits for a time in seconds of game time, which <see cref="Time.Scale"/> can slow down or stop.
    /// </summary>
    public static Wait Seconds(float seconds) => new(seconds);
    public static Wait RealSeconds(float seconds) => new(seconds) { IsReal = true };
    public static Wait FrameEnd { get; } = new(0) { IsFrameEnd = true };

    internal bool IsReal { get; private init; }
    internal bool IsFrameEnd { get; private init; }
    /// <summary>
    /// The time at which a wait ends if it begins now. It is real time or game time, depending on the wait.
    /// </summary>
    internal double Due => (IsReal ? Time.RealNow : Time.ExactNow) + mSeconds - ROUNDING;
}

/// <summary>An operation that finishes in a later frame, never inside the call that started it.</summary>
public abstract class AsyncRequest
{
    public virtual bool IsDone { get; protected internal set; }
    public virtual float Progress { get; protected internal set; }
}
