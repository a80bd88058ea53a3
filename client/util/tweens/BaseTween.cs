using Engine;

namespace Kestrun;

public enum TweenType
{
    Parallel = 0,
    Sequence = 1,
    Material = 2,
    Position = 3,
    Callback = 4,
    ParamsCallback = 5,
    Interval = 6,
    Jump = 7,
}

/// <summary>
/// Base class of tweens. A tween is a process that takes some time, such as moving a point to a new position. It runs
/// in real time, even while the game is paused or slowed down. The <see cref="Game.TweenManager"/> creates tweens,
/// updates them, and puts them back into a pool when they have finished. Code that wants to stop a tween later must keep
/// its <see cref="TweenHandle"/>.
/// </summary>
public abstract class BaseTween(TweenType type)
{
    private double mStartTime;

    public TweenType tweenType { get; } = type;
    public bool started { get; private set; }
    public bool finished { get; protected set; }
    public bool isInited { get; set; }

    /// <summary>The time in seconds since the start.</summary>
    public float time { get; set; }

    /// <summary>This number grows when the tween goes back to its pool, so that old handles become invalid.</summary>
    internal int Serial { get; private set; }

    /// <summary>True while the tween is in its pool.</summary>
    internal bool IsPooled { get; private set; }

    /// <summary>The index in the manager's list of running tweens, or -1 if the tween isn't in the list.</summary>
    internal int ListIndex { get; set; } = -1;

    /// <summary>Starts the tween and makes its first step. Does nothing if the tween is already running.</summary>
    public void Execute()
    {
        isInited = true;
        ExecuteInternal();
    }

    public void ExecuteInternal()
    {
        if (started)
            return;
        ResetProgress(isStarted: true);
        OnStarted();
        Loop();
    }

    /// <summary>Sets the tween back to its start. It doesn't run until it is executed again.</summary>
    public virtual void Reset() => ResetProgress(isStarted: false);

    private void ResetProgress(bool isStarted)
    {
        started = isStarted;
        finished = false;
        time = 0;
        mStartTime = Time.RealNow;
    }

    /// <summary>Makes one step if the tween is running.</summary>
    public void Loop()
    {
        if (!started || finished)
            return;
        time = (float)(Time.RealNow - mStartTime);
        OnStep();
    }

    /// <summary>Ends the tween without moving it to its end value.</summary>
    public virtual void Stop()
    {
        started = false;
        finished = true;
    }

    public virtual void Destroy() => Stop();

    /// <summary>Resets everything that the last owner of the tween has set.</summary>
    public virtual void Clear()
    {
        started = false;
        finished = false;
        time = 0;
        mStartTime = 0;
    }

    /// <summary>Called by the manager in the frame after the tween finished or was stopped.</summary>
    public virtual void OnFinished() { }

    protected virtual void OnStarted() { }

    protected abstract void OnStep();

    /// <summary>True if more than this number of seconds has passed since the start. Always true for 0.</summary>
    protected bool HasPassed(float duration) => duration <= 0 || time > duration;

    internal void MarkPooled()
    {
        IsPooled = true;
        // The handles of the previous owner become invalid.
        Serial++;
    }

    internal void MarkInUse() => IsPooled = false;
}
