using Engine;

namespace Kestrun;

/// <summary>
/// Base class of behaviours whose loop can be paused, or can run only in every n-th frame. <see cref="Init"/> is called
/// before the first frame, not when the behaviour is created.
/// </summary>
public abstract class FrameBehaviour : Behaviour, IKxFlow
{
    protected int mFrameCount;
    protected int mFramePeriod = 1;
    protected bool mSkipCurFrame;
    protected bool mPaused;
    protected double mLastTime;
    protected float mDeltaTime;

    /// <summary>The event handlers of this behaviour. They are removed when it ends.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.CreateListeners();

    public virtual void Init()
    {
        mLastTime = Time.ExactNow;
        mDeltaTime = 0;
    }

    public virtual void Uninit() { }

    /// <summary>Called once for each <see cref="Time.FixedDelta"/> seconds of game time.</summary>
    public virtual void Breath() { }
    /// <summary>Called in each frame that isn't skipped.</summary>
    public virtual void Loop() { }
    /// <summary>Called after the loops of all behaviours.</summary>
    public virtual void LateLoop() { }

    /// <summary>Removes everything that belongs to the current session, before the next one begins.</summary>
    public virtual void DoClean() { }

    public virtual void DoLogin() { }
    public virtual void DoLogout() { }
    /// <summary>Called when a new day begins in the game.</summary>
    public virtual void DoDaily() { }
    /// <summary>Called before the scene changes.</summary>
    public virtual void DoChangeBefore() { }
    /// <summary>Called after the scene has changed.</summary>
    public virtual void DoChangeAfter() { }
    public virtual void DoPauseLoop(bool bFlag) => mPaused = bFlag;

    public virtual void Destroy()
    {
        events.RemoveAll();
        Uninit();
    }

    /// <summary>Ends this behaviour. <see cref="Uninit"/> is called at the end of the frame.</summary>
    public void Delete() => Destroy(this);

    /// <summary>Runs the loop only in every n-th frame from now on. A number below 1 is ignored.</summary>
    [Given]
    public void ChangeFramePeriod(int nFrame)
    {
        if (nFrame > 0)
            mFramePeriod = nFrame;
    }

    /// <summary>Returns the game time in seconds between the last two completed loops.</summary>
    [Given] public float GetDeltaTime() => mDeltaTime;

    protected override void OnCreated() => mFramePeriod = GlobalConstant.FRAME_PERIOD;
    protected sealed override void OnStart() => Init();
    protected sealed override void OnDestroyed() => Destroy();

    protected sealed override void OnFrame()
    {
        if (mPaused)
            return;
        mFrameCount++;
        mSkipCurFrame = mFrameCount < mFramePeriod;
        if (mSkipCurFrame)
            return;

        mFrameCount = 0;
        try
        {
            Loop();
        }
        finally
        {
            // GetDeltaTime returns the time between two completed loops.
            mDeltaTime = (float)(Time.ExactNow - mLastTime);
            mLastTime = Time.ExactNow;
        }
    }

    protected sealed override void OnLate()
    {
        if (!mPaused && !mSkipCurFrame)
            LateLoop();
    }

    protected sealed override void OnFixedStep()
    {
        if (!mPaused)
            Breath();
    }
}
