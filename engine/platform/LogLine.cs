namespace Engine;

public enum LogLevel { Info, Warning, Error, Exception }

/// <summary>A message of the log. Errors and exceptions have a stack trace.</summary>
public readonly record struct LogLine(LogLevel Level, string Text, string Stack, DateTime Time);
