using Xunit;

namespace Kestrun.Tests.Util;

/// <summary>Collects what is logged while it lives.</summary>
internal sealed class LogProbe : IDisposable
{
    private readonly TextWriter mBefore = Console.Error;
    private readonly StringWriter mLines = new();

    public LogProbe() => Console.SetError(TextWriter.Synchronized(mLines));

    public int Count(string line) =>
        mLines.ToString().Split('\n', StringSplitOptions.RemoveEmptyEntries).Count(l => l == line);

    public void Dispose() => Console.SetError(mBefore);
}

/// <summary>Tests that look at the log take turns, as there is one log to a process.</summary>
[CollectionDefinition(NAME)]
public sealed class LogCollection
{
    public const string NAME = "log";
}
