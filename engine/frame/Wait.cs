namespace Engine;

/// <summary>
/// What a routine yields to wait for something other than the next frame. Can be kept and yielded again.
/// </summary>
public sealed class Wait
{
    /// <summary>Frame times are rounded; a wait doesn't last a frame longer for that.</summary>
    private const double ROUNDING = 1e-5;

    private readonly float mSeconds;

    private Wait(float seconds) => mSeconds = seconds;

    /// <summary>Scaled seconds.</summary>
    public static Wait Seconds(float seconds) => new(seconds);
    public static Wait RealSeconds(float seconds) => new(seconds) { IsReal = true };
    public static Wait FrameEnd { get; } = new(0) { IsFrameEnd = true };

    internal bool IsReal { get; private init; }
    internal bool IsFrameEnd { get; private init; }
    /// <summary>On its clock, when it begins now.</summary>
    internal double Due => (IsReal ? Time.RealNow : Time.ExactNow) + mSeconds - ROUNDING;
}

/// <summary>Work that finishes on a later frame, never inside the call that asked for it.</summary>
public abstract class AsyncRequest
{
    public virtual bool IsDone { get; protected internal set; }
    public virtual float Progress { get; protected internal set; }
}
