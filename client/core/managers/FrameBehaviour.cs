using Engine;

namespace Kestrun;

/// <summary>
/// A behaviour whose loop can rest, and can run only every so many frames. <see cref="Init"/> runs before its first
/// frame, not when it is created.
/// </summary>
public abstract class FrameBehaviour : Behaviour, IKxFlow
{
    protected int mFrameCount;
    protected int mFramePeriod = 1;
    protected bool mSkipCurFrame;
    protected bool mPaused;
    protected double mLastTime;
    protected float mDeltaTime;

    /// <summary>What it hears of, until it ends.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.NewListeners();

    public virtual void Init()
    {
        mLastTime = Time.ExactNow;
        mDeltaTime = 0;
    }

    public virtual void Uninit() { }
    public virtual void Breath() { }
    public virtual void Loop() { }
    public virtual void LateLoop() { }
    public virtual void DoClean() { }
    public virtual void DoLogin() { }
    public virtual void DoLogout() { }
    public virtual void DoDaily() { }
    public virtual void DoChangeBefore() { }
    public virtual void DoChangeAfter() { }
    public virtual void DoPauseLoop(bool bFlag) => mPaused = bFlag;

    public virtual void Destroy()
    {
        events.End();
        Uninit();
    }

    /// <summary>Asks the engine to end this; the last hooks run at the end of the frame.</summary>
    public void Delete() => Destroy(this);

    /// <summary>From now on the loop runs in every n-th frame; 0 and less change nothing.</summary>
    [Given]
    public void ChangeFramePeriod(int nFrame)
    {
        if (nFrame > 0)
            mFramePeriod = nFrame;
    }

    /// <summary>Game seconds between the last two loops that are over.</summary>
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
            mDeltaTime = (float)(Time.ExactNow - mLastTime);
            mLastTime = Time.ExactNow;
        }
    }

    protected sealed override void OnLate()
    {
        if (!mPaused && !mSkipCurFrame)
            LateLoop();
    }

    protected sealed override void OnFixed()
    {
        if (!mPaused)
            Breath();
    }
}
