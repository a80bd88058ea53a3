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
/// Something that happens over real time, also while the game is paused or slowed. It runs while it is started and not
/// finished. <see cref="TweenManager"/> hands tweens out, steps them and takes them back when they are done: whoever
/// wants to stop one later keeps the <see cref="TweenHandle"/> that starting it gave.
/// </summary>
public abstract class BaseTween(TweenType type)
{
    private double mStartTime;

    public TweenType tweenType { get; } = type;
    public bool started { get; private set; }
    public bool finished { get; protected set; }
    public bool isInited { get; set; }

    /// <summary>Seconds since the start.</summary>
    public float time { get; set; }

    /// <summary>
    /// Grows when the tween goes back to its pool, so that handles of its former owner lose their hold.
    /// </summary>
    internal int Serial { get; private set; }

    /// <summary>True from the return to the pool until somebody gets it again.</summary>
    internal bool IsPooled { get; private set; }

    /// <summary>The place in the manager's list of running tweens, -1 when it isn't there.</summary>
    internal int ListIndex { get; set; } = -1;

    /// <summary>Starts the tween unless it runs already, and makes its first step.</summary>
    public void Execute()
    {
        isInited = true;
        ExecuteInternal();
    }

    public void ExecuteInternal()
    {
        if (started)
            return;
        Restart(true);
        OnStarted();
        Loop();
    }

    /// <summary>Back to the start, waiting to be executed.</summary>
    public virtual void Reset() => Restart(false);

    private void Restart(bool start)
    {
        started = start;
        finished = false;
        time = 0;
        mStartTime = Time.RealNow;
    }

    /// <summary>One step, when the tween runs.</summary>
    public void Loop()
    {
        if (!started || finished)
            return;
        time = (float)(Time.RealNow - mStartTime);
        OnStep();
    }

    /// <summary>Ends the tween where it is.</summary>
    public virtual void Stop()
    {
        started = false;
        finished = true;
    }

    public virtual void Destroy() => Stop();

    /// <summary>Forgets everything that the last owner set.</summary>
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

    /// <summary>Whether a duration has passed. One of 0 has from the start.</summary>
    protected bool IsPast(float duration) => duration <= 0 || time > duration;

    internal void MarkPooled()
    {
        IsPooled = true;
        Serial++;
    }

    internal void MarkTaken() => IsPooled = false;
}
