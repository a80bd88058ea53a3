using System.Diagnostics;
using System.Numerics;
using System.Reflection;
using Engine;

namespace Kestrun;

/// <summary>
/// The logging entry points that all client code uses, from any thread. Information and warnings count only while
/// <see cref="GlobalConstant.IS_SHOW_LOG"/> is on.
/// </summary>
public static partial class LogHelper
{
    /// <summary>Functions that only pass a text on, and so tell nothing about who logged it.</summary>
    private const string PASSING_ON = "ResponseWrite,ResponseWriteError,";

    private static readonly Stack<Stopwatch> mWatchPool = new();
    private static readonly Dictionary<string, Stopwatch> mWatchDic = [];

    public static void Info(object? message)
    {
        if (GlobalConstant.IS_SHOW_LOG)
            Log.Plain(message?.ToString() ?? "");
    }

    public static void Warning(object? message)
    {
        if (GlobalConstant.IS_SHOW_LOG)
            Log.Warning(message?.ToString() ?? "");
    }

    public static void Error(object? message) => Log.Error(message?.ToString() ?? "");
    public static void Exception(Exception exception) => Log.Exception(exception);

    /// <summary>Logs the message as an error when the condition does not hold, while logging is on.</summary>
    public static void Assert(bool condition, object? message)
    {
        if (GlobalConstant.IS_SHOW_LOG && !condition)
            Error(message);
    }

    /// <summary>Logs the texts of all arguments, each followed by a comma and a space.</summary>
    [Given] public static void InfoObjs(params object?[] objects) => Info(string.Concat(objects.Select(o => $"{o}, ")));

    /// <summary>
    /// Called twice with the same tag, it warns how many milliseconds lie between. For the main thread of desktops.
    /// </summary>
    public static void Check(string tag)
    {
        if (GlobalContext.isMobilePlatform)
            return;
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

    /// <summary>The calls that led here: "Run()->Load()->Parse()"; empty while logging is off.</summary>
    public static string GetStackTrace()
    {
        if (!GlobalConstant.IS_SHOW_LOG)
            return "";
        var calls = new List<string>();
        foreach (StackFrame frame in new StackTrace(1).GetFrames())
        {
            if (frame.GetILOffset() == StackFrame.OFFSET_UNKNOWN)
                break;
            if (frame.GetMethod() is MethodBase method && !PASSING_ON.Contains(method.Name))
                calls.Add(method.Name + "()");
        }
        calls.Reverse();
        return string.Join("->", calls);
    }

    [Given] public static string LogV3(Vector3 v) => $"({v.X:F6},{v.Y:F6},{v.Z:F6})";

    /// <summary>The position on the ground plane.</summary>
    [Given] public static string LogV2(Vector3 v) => $"({v.X:F6},{v.Z:F6})";
}
