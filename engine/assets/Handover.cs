using System.Collections.Concurrent;
using System.Diagnostics;

namespace Engine;

/// <summary>
/// Brings work that was done on other threads back to the main one: never in the frame that asked for it, and no more
/// at a time than a frame can bear.
/// </summary>
internal static class Handover
{
    private static readonly TimeSpan mMostInFrame = TimeSpan.FromMilliseconds(12);
    private static readonly Queue<(int Frame, Action Finish)> mLate = [];
    private static ConcurrentQueue<(int Frame, Action Finish)> mDone = [];

    /// <summary>Does the work on a pool thread and finishes it on the main one.</summary>
    /// <param name="finish">Gets the result, or the exception that the work ended with.</param>
    public static void Run<T>(Func<T> work, Action<T?, Exception?> finish)
    {
        int frame = Time.Frame;
        // Results that come after the host's end go nowhere.
        ConcurrentQueue<(int, Action)> done = mDone;
        ThreadPool.UnsafeQueueUserWorkItem(_ =>
        {
            try
            {
                T result = work();
                done.Enqueue((frame, () => finish(result, null)));
            }
            catch (Exception e)
            {
                done.Enqueue((frame, () => finish(default, e)));
            }
        }, null);
    }

    /// <summary>Goes on with the main thread's part when work is done that may have begun long ago.</summary>
    public static void After(Task work, Action finish)
    {
        int frame = Time.Frame;
        ConcurrentQueue<(int, Action)> done = mDone;
        work.ContinueWith(_ => done.Enqueue((frame, finish)), TaskContinuationOptions.ExecuteSynchronously);
    }

    /// <summary>One more step on the main thread, in this frame if there is time left.</summary>
    public static void Add(Action step) => mDone.Enqueue((-1, step));

    public static void Reset()
    {
        mDone = [];
        mLate.Clear();
    }

    public static void FinishAll()
    {
        if (mDone.IsEmpty)
            return;
        long start = Stopwatch.GetTimestamp();
        while (Stopwatch.GetElapsedTime(start) < mMostInFrame && mDone.TryDequeue(out (int Frame, Action Finish) next))
        {
            if (next.Frame == Time.Frame)
                mLate.Enqueue(next);
            else
                Guard.Run(next.Finish);
        }
        while (mLate.TryDequeue(out (int, Action) next))
            mDone.Enqueue(next);
    }
}
