namespace Engine;

public enum LogLevel { Plain, Warning, Error, Exception }

/// <summary>One line of the log; errors come with their stack.</summary>
public readonly record struct LogLine(LogLevel Level, string Text, string Stack, DateTime Time);
