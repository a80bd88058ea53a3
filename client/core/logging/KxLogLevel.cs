namespace Kestrun;

/// <summary>The level of a line in a log file. The line contains the name of the level.</summary>
[Flags]
public enum KxLogLevel
{
    NONE = 0,
    DEBUG = 1,
    INFO = 2,
    WARNING = 4,
    ERROR = 8,
    EXCEPT = 16,
    CRITICAL = 32,
}
