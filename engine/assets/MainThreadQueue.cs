using System.Collections.Concurrent;
using System.Diagnostics;

namespace Engine;

/// <summary>
/// Runs code on the main thread after other threads have finished some work. Uses only some milliseconds per frame; the
/// remaining code runs in the next frames.
/// </summary>
internal static class MainThreadQueue
{
    /// <summary>The frame of code that may run in any frame.</summary>
    private const int NO_FRAME = -1;

    private static readonly TimeSpan mTimePerFrame = TimeSpan.FromMilliseconds(12);
    /// <summary>The code that waits for the main thread, with the frame in which it must not run yet.</summary>
    private static ConcurrentQueue<(int Frame, Action Run)> mQueue = [];
    /// <summary>Used by <see cref="RunPending"/> for the code that has to wait for the next frame.</summary>
    private static readonly Queue<(int Frame, Action Run)> mDelayed = [];

    /// <summary>
    /// Runs a function on a pool thread. Then calls <paramref name="finish"/> on the main thread, but never in this
    /// frame.
    /// </summary>
    /// <param name="finish">Receives the result of the work, or the exception that ended it.</param>
    public static void RunInBackground<T>(Func<T> work, Action<T?, Exception?> finish)
    {
        // Even if the work ends quickly, RunPending calls "finish" only after this frame.
        int frame = Time.Frame;
        // If the host ends before the work does, the result goes into this old queue, which is no longer processed.
        ConcurrentQueue<(int, Action)> queue = mQueue;
        ThreadPool.UnsafeQueueUserWorkItem(_ =>
        {
            try
            {
                T result = work();
                queue.Enqueue((frame, () => finish(result, null)));
            }
            catch (Exception e)
            {
                queue.Enqueue((frame, () => finish(default, e)));
            }
        }, state: null);
    }

    /// <summary>
    /// Calls a method on the main thread once a task has finished, but never in this frame. The task may have been
    /// started long ago.
    /// </summary>
    public static void RunAfter(Task work, Action finish)
    {
        int frame = Time.Frame;
        ConcurrentQueue<(int, Action)> queue = mQueue;
        work.ContinueWith(_ => queue.Enqueue((frame, finish)), TaskContinuationOptions.ExecuteSynchronously);
    }

    /// <summary>Adds a method that the main thread calls. It runs in this frame if there is time left.</summary>
    public static void Enqueue(Action step) => mQueue.Enqueue((NO_FRAME, step));

    public static void Reset()
    {
        mQueue = [];
        mDelayed.Clear();
    }

    public static void RunPending()
    {
        if (mQueue.IsEmpty)
            return;
        long start = Stopwatch.GetTimestamp();
        while (Stopwatch.GetElapsedTime(start) < mTimePerFrame && mQueue.TryDequeue(out (int Frame, Action Run) next))
        {
            // The end of background work must not be handled in the frame in which the work was requested.
            if (next.Frame == Time.Frame)
                mDelayed.Enqueue(next);
            else
                Guard.Run(next.Run);
        }
        while (mDelayed.TryDequeue(out (int, Action) next))
            mQueue.Enqueue(next);
    }
}
