using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>The logging entry points that all client code uses.</summary>
public static class LogHelper
{
    public static void Info(object? message, object? context = null) => Log.Plain($"{message}");

    public static void Warning(object? message, object? context = null) => Log.Warning($"{message}");

    public static void Error(object? message, object? context = null) => Log.Error($"{message}");

    public static void Exception(Exception exception, object? context = null) => Log.Exception(exception);

    /// <summary>Logs the message as an error when the condition does not hold.</summary>
    public static void Assert(bool condition, object? message)
    {
        if (!condition)
            Error(message);
    }

    /// <summary>Logs the texts of all arguments, each followed by a comma and a space.</summary>
    public static void InfoObjs(params object?[] objects) => Info(string.Concat(objects.Select(o => $"{o}, ")));

    public static string LogV3(Vector3 v) => $"({v.X:F6},{v.Y:F6},{v.Z:F6})";

    /// <summary>The position on the ground plane.</summary>
    public static string LogV2(Vector3 v) => $"({v.X:F6},{v.Z:F6})";
}
