using System.Collections.Concurrent;
using System.Diagnostics;

namespace Engine;

/// <summary>
/// Writes the messages of all threads to the console at once, and raises <see cref="Received"/> for them on the main
/// thread. Messages of other threads are raised early in the next frame. While no frames run, all messages wait until
/// the next host runs frames. If a message is repeated very often, most repetitions are left out.
/// </summary>
public static class Log
{
    // While no frames run, messages are only collected. If there are more than this, the oldest ones are dropped; the
    // console has shown them already.
    private const int MAX_WAITING = 10_000;

    private static readonly RepetitionFilter mRepetitionFilter = new();
    private static readonly ConcurrentQueue<LogLine> mWaiting = new();
    private static bool mIsRaising;
    /// <summary>The ID of the main thread; 0 while no frames run.</summary>
    private static int mMainThreadId;

    public static event Action<LogLine>? Received;

    public static void Info(string text)
    {
        if (mRepetitionFilter.TryLetThrough(ref text))
            Add(LogLevel.Info, text, "");
    }

    public static void Warning(string text)
    {
        if (mRepetitionFilter.TryLetThrough(ref text))
            Add(LogLevel.Warning, text, "");
    }

    public static void Error(string text)
    {
        if (mRepetitionFilter.TryLetThrough(ref text))
            Add(LogLevel.Error, text, new StackTrace(skipFrames: 1, fNeedFileInfo: true).ToString().TrimEnd());
    }

    public static void Exception(Exception exception)
    {
        string text = $"{exception.GetType().Name}: {exception.Message}";
        string stack = exception.ToString();
        // Exceptions from different places often have the same message, so the stack trace identifies them.
        if (mRepetitionFilter.TryLetThrough(ref text, stack))
            Add(LogLevel.Exception, text, stack);
    }

    /// <summary>
    /// Passes on the messages of other threads. The host calls this in each frame, on the main thread.
    /// </summary>
    internal static void RaiseWaitingMessagesOnMainThread()
    {
        mMainThreadId = Environment.CurrentManagedThreadId;
        RaiseReceived();
    }

    internal static void Reset()
    {
        RaiseReceived();
        mMainThreadId = 0;
        Received = null;
        mWaiting.Clear();
        mRepetitionFilter.Clear();
    }

    /// <summary>
    /// Raises <see cref="Received"/> for all waiting messages. If a handler logs a message itself, this message waits
    /// for the next frame. Otherwise the handler could cause its own call again and again.
    /// </summary>
    private static void RaiseReceived()
    {
        if (mIsRaising)
            return;
        mIsRaising = true;
        try
        {
            // If a handler logs a message itself, this message waits for the next frame. So don't read the count again.
            int count = mWaiting.Count;
            for (int i = 0; i < count && mWaiting.TryDequeue(out LogLine line); i++)
                RaiseReceived(line);
        }
        finally
        {
            mIsRaising = false;
        }
    }

    private static void RaiseReceived(in LogLine line)
    {
        try
        {
            Received?.Invoke(line);
        }
        catch (Exception e)
        {
            // Don't log this error, because the same handler would receive it and fail again.
            Console.Error.WriteLine($"A log handler failed: {e}");
        }
    }

    private static void Add(LogLevel level, string text, string stack)
    {
        var line = new LogLine(level, text, stack, DateTime.Now);
        Print(line);
        mWaiting.Enqueue(line);
        if (mWaiting.Count > MAX_WAITING)
            mWaiting.TryDequeue(out _);
        if (Environment.CurrentManagedThreadId == mMainThreadId)
            RaiseReceived();
    }

    private static void Print(in LogLine line)
    {
        if (line.Level is LogLevel.Info)
            Console.Out.WriteLine(line.Text);
        else
            Console.Error.WriteLine(line.Level is LogLevel.Exception ? line.Stack : line.Text);
    }
}
