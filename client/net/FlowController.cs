using Engine;

namespace Kestrun;

/// <summary>Leads through a talk with the server, step by step: login, logout, change of scene.</summary>
public abstract class FlowController
{
    /// <summary>Seconds that a reply may usually take.</summary>
    public const int OVER_TIME = 30;

    /// <summary>The step after a request that the server has refused.</summary>
    protected const int REFUSED = 10;

    protected int mStep;
    protected bool mCompleted;
    protected KxProto? mProtoData;
    protected bool mSending;
    /// <summary>By <see cref="Time.RealNow"/>, when the last step was made.</summary>
    protected double mLastTime;

    /// <summary>A derived controller registers its reply handlers while it is being constructed.</summary>
    protected FlowController()
    {
        mLastTime = Time.RealNow;
        DoProto();
        DoInit();
    }

    public bool isPaused { get; set; }

    /// <summary>Seconds that this server's reply may take.</summary>
    protected virtual int Patience => OVER_TIME;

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

    /// <summary>So many seconds have passed since the last step; never, when playing alone.</summary>
    public bool CheckTimeout(int overTime) => ConnectHelper.IsTimeOut(mLastTime, overTime);

    /// <summary>
    /// Whether there is nothing to do but wait for a reply. When that has taken too long, the controller rests and
    /// <see cref="OnTimeout"/> goes on.
    /// </summary>
    protected bool IsWaiting()
    {
        if (!mSending || !CheckTimeout(Patience))
            return isPaused || mSending;
        mSending = false;
        isPaused = true;
        OnTimeout();
        return true;
    }

    /// <summary>The server doesn't answer.</summary>
    protected virtual void OnTimeout() { }

    /// <summary>Takes a reply that was waited for.</summary>
    /// <returns>False, and the next step is <see cref="REFUSED"/>, when the server didn't do what it was asked.</returns>
    protected bool Accept(string name, KxProto proto)
    {
        LogHelper.Info("recv proto name:" + name);
        mSending = false;
        // Replies share their records, and the next step looks at this one only later.
        mProtoData = new KxProto { retCode = proto.retCode };
        if (!proto.IsSuccess())
            GoToStep(REFUSED);
        return proto.IsSuccess();
    }

    private void StartOver()
    {
        mStep = 0;
        mCompleted = false;
        mProtoData = null;
        mSending = false;
        isPaused = false;
    }
}
