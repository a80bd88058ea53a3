using System.Collections;

namespace Engine;

/// <summary>
/// A method that runs over several frames: an iterator that pauses at each yield. It yields null to wait for the next
/// frame, or a <see cref="Wait"/>, an <see cref="AsyncRequest"/>, another routine or a nested iterator to wait for
/// that. Stopping the routine disposes the iterator, so that its finally blocks run.
/// </summary>
public sealed class Routine
{
    /// <summary>The iterator of the routine and the nested ones that it has yielded. The innermost is on top.</summary>
    private readonly Stack<IEnumerator> mIterators = [];
    /// <summary>The routines that wait for the end of this one.</summary>
    private readonly List<Routine> mWaiters = [];
    /// <summary>The object that the iterator yielded last; null if the routine waits for the next frame.</summary>
    private object? mWait;
    /// <summary>The time at which the routine continues, if it waits for a time.</summary>
    private double mDue;
    /// <summary>The frame in which the current wait began, and whether it was in the last part of that frame.</summary>
    private int mWaitFrame;
    private bool mWaitBeganAtFrameEnd;
    private bool mIsRunning;
    private bool mIsStopped;

    internal Routine(Behaviour owner, IEnumerator steps)
    {
        Owner = owner;
        mIterators.Push(steps);
    }

    public bool IsDone { get; private set; }
    /// <summary>True if the routine has ended because of an exception.</summary>
    public bool HasFailed { get; private set; }
    internal Behaviour Owner { get; }

    /// <summary>Runs the routine until it has to wait again or ends.</summary>
    internal void Advance()
    {
        mIsRunning = true;
        bool canContinue = true;
        while (canContinue && !mIsStopped)
            canContinue = Step();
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
        bool beganInThisFrame = mWaitFrame == Time.Frame;
        if (mWait is Wait { IsFrameEnd: true })
        {
            // A wait that has begun at the end of this frame lasts until the end of the next one.
            bool hasJustBegun = beganInThisFrame && mWaitBeganAtFrameEnd;
            return Routines.IsFrameEnd && !hasJustBegun;
        }
        // All other routines continue in a later frame, and not at its end.
        if (Routines.IsFrameEnd || beganInThisFrame)
            return false;
        return mWait switch
        {
            Routine => false, // When the other routine ends, it resumes this one itself.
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
        IEnumerator iterator = mIterators.Peek();
        try
        {
            bool hasYielded = iterator.MoveNext();
            if (hasYielded)
            {
                bool mustWait = TryBeginWait(iterator.Current);
                // Without a wait, the next step follows in the same frame.
                return !mustWait;
            }
        }
        catch (Exception e)
        {
            Log.Exception(e);
            mIsStopped = HasFailed = true;
        }

        // The iterator has ended. If it was a nested one, the outer one continues.
        if (mIterators.Count == 1)
            mIsStopped = true;
        else if (!mIsStopped)
            Dispose(mIterators.Pop());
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
                mIterators.Push(nested);
                return false;
            case Routine other:
                other.mWaiters.Add(this);
                break;
            case Wait time:
                mDue = time.Due;
                break;
        }
        mWait = wait;
        mWaitFrame = Time.Frame;
        mWaitBeganAtFrameEnd = Routines.IsFrameEnd;
        return true;
    }

    private void Finish()
    {
        if (IsDone)
            return;
        IsDone = true;
        while (mIterators.TryPop(out IEnumerator? iterator))
            Dispose(iterator);
        foreach (Routine waiter in mWaiters)
            Routines.QueueForResume(waiter);
        mWaiters.Clear();
    }

    private static void Dispose(IEnumerator iterator)
    {
        try
        {
            (iterator as IDisposable)?.Dispose();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }
}
