using System.Diagnostics;
using System.Numerics;
using System.Reflection;
using Engine;

namespace Kestrun;

/// <summary>
/// The logging methods for all client code. They can be called on any thread. Information and warnings are only logged
/// while <see cref="GlobalConstant.IS_SHOW_LOG"/> is true.
/// </summary>
public static partial class LogHelper
{
    /// <summary>
    /// The names of methods that only pass a text on to the log. <see cref="GetStackTrace"/> leaves them out, because
    /// they don't show where the text comes from.
    /// </summary>
    private const string FORWARDING_METHODS = "ResponseWrite,ResponseWriteError,";

    private static readonly Stack<Stopwatch> mWatchPool = new();
    private static readonly Dictionary<string, Stopwatch> mWatchDic = [];

    public static void Info(object? message)
    {
        if (GlobalConstant.IS_SHOW_LOG)
            Log.Info(message?.ToString() ?? "");
    }

    public static void Warning(object? message)
    {
        if (GlobalConstant.IS_SHOW_LOG)
            Log.Warning(message?.ToString() ?? "");
    }

    public static void Error(object? message) => Log.Error(message?.ToString() ?? "");
    public static void Exception(Exception exception) => Log.Exception(exception);

    /// <summary>Logs the message as an error if the condition is false and logging is on.</summary>
    public static void Assert(bool condition, object? message)
    {
        if (GlobalConstant.IS_SHOW_LOG && !condition)
            Error(message);
    }

    /// <summary>Logs the texts of all arguments, each followed by a comma and a space.</summary>
    [Given] public static void InfoObjs(params object?[] objects) => Info(string.Concat(objects.Select(o => $"{o}, ")));

    /// <summary>
    /// Measures the time between two calls with the same tag. The second call logs the milliseconds as a warning. It
    /// works only on desktops, and only on the main thread.
    /// </summary>
    public static void Check(string tag)
    {
        if (GlobalContext.isMobilePlatform)
            return;
        // The first call with a tag starts a stopwatch, and the second one stops it.
        if (mWatchDic.Remove(tag, out Stopwatch? running))
        {
            running.Stop();
            Warning($"{tag} use {running.ElapsedMilliseconds}");
            mWatchPool.Push(running);
            return;
        }
        Stopwatch watch = mWatchPool.TryPop(out Stopwatch? idle) ? idle : new Stopwatch();
        watch.Restart();
        mWatchDic[tag] = watch;
    }

    /// <summary>
    /// Returns the calls that led here, such as "Run()->Load()->Parse()", or an empty text while logging is off.
    /// </summary>
    public static string GetStackTrace()
    {
        if (!GlobalConstant.IS_SHOW_LOG)
            return "";
        var calls = new List<string>();
        foreach (StackFrame frame in new StackTrace(1).GetFrames())
        {
            // The trace ends at a method in which the runtime can't tell the position of the call.
            if (frame.GetILOffset() == StackFrame.OFFSET_UNKNOWN)
                break;
            if (frame.GetMethod() is MethodBase method && !FORWARDING_METHODS.Contains(method.Name))
                calls.Add(method.Name + "()");
        }
        calls.Reverse();
        return string.Join("->", calls);
    }

    [Given] public static string LogV3(Vector3 v) => $"({v.X:F6},{v.Y:F6},{v.Z:F6})";

    /// <summary>Formats the position on the ground, without the height.</summary>
    [Given] public static string LogV2(Vector3 v) => $"({v.X:F6},{v.Z:F6})";
}
