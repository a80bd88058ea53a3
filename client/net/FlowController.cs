namespace Kestrun;

/// <summary>Leads through a talk with the server, step by step: login, logout, change of scene.</summary>
public abstract class FlowController
{
    /// <summary>Seconds that a reply may usually take.</summary>
    public const int OVER_TIME = 30;

    protected int mStep;
    protected bool mCompleted;
    protected KxProto? mProtoData;
    protected bool mSending;
    protected DateTime mLastTime;

    /// <summary>A derived controller registers its reply handlers while it is being constructed.</summary>
    protected FlowController()
    {
        mLastTime = DateTime.Now;
        DoProto();
        DoInit();
    }

    public bool isPaused { get; set; }

    public virtual void DoInit() => StartOver();
    public virtual void DoUninit() => mProtoData = null;
    public virtual void DoLoop() { }
    /// <summary>Where the reply handlers are registered.</summary>
    public virtual void DoProto() { }
    public virtual void DoReset() => StartOver();
    public virtual bool CanGoToStep(int step) => true;

    public virtual void GoToStep(int step)
    {
        if (CanGoToStep(step))
            mStep = step;
    }

    public void GoToNext() => mStep++;
    public bool IsCompleted() => mCompleted;

    /// <summary>So many whole seconds have passed since the last request; never, when playing alone.</summary>
    public bool CheckTimeout(int overTime) =>
        GlobalConstant.IS_NETWORK && (long)(DateTime.Now - mLastTime).TotalSeconds >= overTime;

    private void StartOver()
    {
        mStep = 0;
        mCompleted = false;
        mProtoData = null;
        mSending = false;
        isPaused = false;
    }
}
