using Engine;

namespace Kestrun;

/// <summary>
/// The base class of controllers that exchange several requests and replies with the server, step by step: for login,
/// logout and scene changes.
/// </summary>
public abstract class FlowController
{
    /// <summary>Seconds that a reply may take, unless <see cref="ReplyTimeout"/> says otherwise.</summary>
    public const int OVER_TIME = 30;

    /// <summary>The step to which the controller goes when the server refuses a request.</summary>
    protected const int REFUSED = 10;

    protected int mStep;
    protected bool mCompleted;
    /// <summary>The result of the last reply; null if there was none.</summary>
    protected KxProto? mProtoData;
    /// <summary>True while the controller waits for a reply.</summary>
    protected bool mSending;
    /// <summary>The time of the last step, by <see cref="Time.RealNow"/>.</summary>
    protected double mLastTime;

    /// <summary>
    /// Creates the controller and calls <see cref="DoProto"/>, in which a derived controller registers its reply
    /// handlers.
    /// </summary>
    protected FlowController()
    {
        mLastTime = Time.RealNow;
        DoProto();
        DoInit();
    }

    public bool isPaused { get; set; }

    /// <summary>Seconds that a reply to this controller may take.</summary>
    protected virtual int ReplyTimeout => OVER_TIME;

    public virtual void DoInit() => ResetState();
    public virtual void DoUninit() => mProtoData = null;
    public virtual void DoLoop() { }
    /// <summary>Registers the handlers of replies.</summary>
    public virtual void DoProto() { }
    public virtual void DoReset() => ResetState();
    public virtual bool CanGoToStep(int step) => true;

    public virtual void GoToStep(int step)
    {
        if (CanGoToStep(step))
            mStep = step;
    }

    public void GoToNext() => mStep++;
    public bool IsCompleted() => mCompleted;

    /// <summary>
    /// Returns whether this many seconds have passed since the controller's last step. Always false in offline play.
    /// </summary>
    public bool CheckTimeout(int overTime) => ConnectHelper.IsTimeOut(mLastTime, overTime);

    /// <summary>
    /// Returns true while the controller is paused or a reply is missing. If the reply takes too long, this pauses the
    /// controller and calls <see cref="OnTimeout"/>.
    /// </summary>
    protected bool HandleTimeoutAndCheckIfWaiting()
    {
        bool isReplyOverdue = mSending && CheckTimeout(ReplyTimeout);
        if (!isReplyOverdue)
            return isPaused || mSending;

        // Don't wait for this reply any longer, and don't send further requests until the next login or scene change.
        mSending = false;
        isPaused = true;
        OnTimeout();
        return true;
    }

    /// <summary>Called when the server hasn't replied in time.</summary>
    protected virtual void OnTimeout() { }

    /// <summary>Stores the result of a reply that the controller has waited for.</summary>
    /// <returns>False if the server has refused the request. Then the next step is <see cref="REFUSED"/>.</returns>
    protected bool AcceptReply(string name, KxProto proto)
    {
        LogHelper.Info("recv proto name:" + name);
        mSending = false;
        // The next step reads the result code later. Copy it, because the next reply is read into the same object.
        mProtoData = new KxProto { retCode = proto.retCode };
        if (!proto.IsSuccess())
            GoToStep(REFUSED);
        return proto.IsSuccess();
    }

    private void ResetState()
    {
        mStep = 0;
        mCompleted = false;
        mProtoData = null;
        mSending = false;
        isPaused = false;
    }
}
