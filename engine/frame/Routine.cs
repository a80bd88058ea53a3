using System.Collections;

namespace Engine;

/// <summary>
/// A method that runs over several frames: an iterator that pauses at each yield. It yields null to wait for the next
/// frame, or a <see cref="Wait"/>, an <see cref="AsyncRequest"/>, another routine or a nested iterator to wait for
/// that. Stopping the routine disposes the iterator, so that its finally blocks run.
/// </summary>
public sealed class Routine
{
    private readonly Stack<IEnumerator> mSteps = [];
    private readonly List<Routine> mWaiters = [];
    private object? mWait;
    private double mDue;
    private int mFrame;
    private bool mAtFrameEnd;
    private bool mIsRunning;
    private bool mIsStopped;

    internal Routine(Behaviour owner, IEnumerator steps)
    {
        Owner = owner;
        mSteps.Push(steps);
    }

    public bool IsDone { get; private set; }
    /// <summary>True if the routine has ended because of an exception.</summary>
    public bool HasFailed { get; private set; }
    internal Behaviour Owner { get; }

    /// <summary>Runs the routine until it has to wait again or ends.</summary>
    internal void Advance()
    {
        mIsRunning = true;
        while (!mIsStopped && Step())
        {
        }
        mIsRunning = false;
        if (mIsStopped)
            Finish();
    }

    internal void Stop()
    {
        mIsStopped = true;
        // An iterator can't be disposed while it runs. In that case the routine ends when the iterator reaches its next
        // yield.
        if (!mIsRunning)
            Finish();
    }

    /// <summary>
    /// Returns true if the routine can continue now. Routines that wait for the end of the frame can do so only in the
    /// last part of the frame.
    /// </summary>
    internal bool IsReady()
    {
        if (mWait is Wait { IsFrameEnd: true })
            return Routines.IsFrameEnd && !(mAtFrameEnd && mFrame == Time.Frame);
        if (Routines.IsFrameEnd || mFrame == Time.Frame)
            return false;
        return mWait switch
        {
            Routine => false,
            Wait { IsReal: true } => Time.RealNow >= mDue,
            Wait => Time.ExactNow >= mDue,
            AsyncRequest request => request.IsDone,
            _ => true,
        };
    }

    /// <summary>
    /// Runs the innermost iterator up to its next yield. Returns false if the routine has to wait or has ended.
    /// </summary>
    private bool Step()
    {
        IEnumerator steps = mSteps.Peek();
        try
        {
            if (steps.MoveNext())
                return !TryBeginWait(steps.Current);
        }
        catch (Exception e)
        {
            Log.Exception(e);
            mIsStopped = HasFailed = true;
        }
        if (mSteps.Count == 1)
            mIsStopped = true;
        else if (!mIsStopped)
            Dispose(mSteps.Pop());
        return !mIsStopped;
    }

    /// <summary>
    /// Begins to wait for the object that the iterator has yielded. Returns false if the routine can continue at once,
    /// because the object has already finished or is a nested iterator, which now runs first.
    /// </summary>
    private bool TryBeginWait(object? wait)
    {
        switch (wait)
        {
            case Routine { IsDone: true } or AsyncRequest { IsDone: true }:
                return false;
            case IEnumerator nested:
                mSteps.Push(nested);
                return false;
            case Routine other:
                other.mWaiters.Add(this);
                break;
            case Wait time:
                mDue = time.Due;
                break;
        }
        mWait = wait;
        mFrame = Time.Frame;
        mAtFrameEnd = Routines.IsFrameEnd;
        return true;
    }

    private void Finish()
    {
        if (IsDone)
            return;
        IsDone = true;
        while (mSteps.TryPop(out IEnumerator? steps))
            Dispose(steps);
        foreach (Routine waiter in mWaiters)
            Routines.Resume(waiter);
        mWaiters.Clear();
    }

    private static void Dispose(IEnumerator steps)
    {
        try
        {
            (steps as IDisposable)?.Dispose();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }
}
