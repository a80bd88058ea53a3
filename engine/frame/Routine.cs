using System.Collections;

namespace Engine;

/// <summary>
/// A running iterator. It can yield null (next frame), a <see cref="Wait"/>, an <see cref="AsyncRequest"/>, another
/// routine or a nested iterator. Stopping it disposes the iterator, so its clean-up runs.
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
    /// <summary>It hasn't come to its own end: something was thrown.</summary>
    public bool HasFailed { get; private set; }
    internal Behaviour Owner { get; }

    /// <summary>Goes on until it has to wait again, or ends.</summary>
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
        // A running iterator can't be disposed: it ends when it comes to its next wait.
        if (!mIsRunning)
            Finish();
    }

    /// <summary>Whether its wait is over, in the pass of the frame that is running.</summary>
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

    /// <summary>One step of the innermost iterator; false when the routine has to wait or is through.</summary>
    private bool Step()
    {
        IEnumerator steps = mSteps.Peek();
        try
        {
            if (steps.MoveNext())
                return !HasToWait(steps.Current);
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

    /// <summary>What is over already costs no frame.</summary>
    private bool HasToWait(object? wait)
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
            Routines.Wake(waiter);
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
