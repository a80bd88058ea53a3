using System.Collections.Concurrent;
using System.Diagnostics;

namespace Engine;

/// <summary>
/// Takes lines from any thread. They reach the console at once, and <see cref="Received"/> on the main thread: at once
/// from there, else early in the next frame. Without a host they wait for the next one. One that comes again and again is
/// mostly left out.
/// </summary>
public static class Log
{
    // What nobody collects, for want of frames, must not fill the memory. The console had those lines.
    private const int MOST_WAITING = 10_000;

    private static readonly Repetitions mRepetitions = new();
    private static readonly ConcurrentQueue<LogLine> mWaiting = new();
    private static bool mHandingOn;
    /// <summary>Of the main thread; 0 while no frames run.</summary>
    private static int mMainThread;

    public static event Action<LogLine>? Received;

    public static void Plain(string text)
    {
        if (mRepetitions.Admit(ref text))
            Add(LogLevel.Plain, text, "");
    }

    public static void Warning(string text)
    {
        if (mRepetitions.Admit(ref text))
            Add(LogLevel.Warning, text, "");
    }

    public static void Error(string text)
    {
        if (mRepetitions.Admit(ref text))
            Add(LogLevel.Error, text, new StackTrace(1, true).ToString().TrimEnd());
    }

    public static void Exception(Exception exception)
    {
        string text = $"{exception.GetType().Name}: {exception.Message}";
        string stack = exception.ToString();
        // Most say the same wherever they come from.
        if (mRepetitions.Admit(ref text, stack))
            Add(LogLevel.Exception, text, stack);
    }

    /// <summary>A step of the frame, and so of the main thread.</summary>
    internal static void Advance()
    {
        mMainThread = Environment.CurrentManagedThreadId;
        HandOn();
    }

    internal static void Reset()
    {
        HandOn();
        mMainThread = 0;
        Received = null;
        mWaiting.Clear();
        mRepetitions.Clear();
    }

    /// <summary>
    /// Gives the waiting lines to <see cref="Received"/>. What a receiver logs itself waits for the next frame, so that
    /// it can't call itself without end.
    /// </summary>
    private static void HandOn()
    {
        if (mHandingOn)
            return;
        mHandingOn = true;
        try
        {
            for (int left = mWaiting.Count; left > 0 && mWaiting.TryDequeue(out LogLine line); left--)
                HandOn(line);
        }
        finally
        {
            mHandingOn = false;
        }
    }

    private static void HandOn(in LogLine line)
    {
        try
        {
            Received?.Invoke(line);
        }
        catch (Exception e)
        {
            // Logged as a line of its own it would come back here, and fail again.
            Console.Error.WriteLine($"A receiver of the log failed: {e}");
        }
    }

    private static void Add(LogLevel level, string text, string stack)
    {
        var line = new LogLine(level, text, stack, DateTime.Now);
        Print(line);
        mWaiting.Enqueue(line);
        if (mWaiting.Count > MOST_WAITING)
            mWaiting.TryDequeue(out _);
        if (Environment.CurrentManagedThreadId == mMainThread)
            HandOn();
    }

    private static void Print(in LogLine line)
    {
        if (line.Level is LogLevel.Plain)
            Console.Out.WriteLine(line.Text);
        else
            Console.Error.WriteLine(line.Level is LogLevel.Exception ? line.Stack : line.Text);
    }
}
