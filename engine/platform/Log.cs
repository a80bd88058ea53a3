namespace Engine;

public enum LogLevel { Plain, Warning, Error, Exception }

/// <summary>One line of the log; errors come with their stack.</summary>
public readonly record struct LogLine(LogLevel Level, string Text, string Stack, DateTime Time);

/// <summary>Takes lines from any thread and hands them on, on the main thread.</summary>
public static class Log
{
    public static event Action<LogLine>? Received;
    public static void Plain(string text) => throw new NotImplementedException();
    public static void Warning(string text) => throw new NotImplementedException();
    public static void Error(string text) => throw new NotImplementedException();
    public static void Exception(Exception exception) => throw new NotImplementedException();
}
