using Xunit;

namespace Engine.Tests;

/// <summary>
/// The base of tests that need the engine's world, of which there is one to a process: each test gets a host of its
/// own, they run one after another, and an error in the log that a test didn't expect fails it.
/// </summary>
[Collection(NAME)]
public abstract class WorldTest : IDisposable
{
    public const string NAME = "World";

    private readonly List<LogLine> mErrors = [];
    private bool mExpectsErrors;

    protected WorldTest()
    {
        Host = new Host(Options);
        // Tests without a world may have left lines that wait for the first one.
        DateTime start = DateTime.Now;
        Log.Received += line =>
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception && line.Time >= start)
                mErrors.Add(line);
        };
    }

    protected Host Host { get; }
    protected virtual HostOptions Options => new();

    /// <summary>The errors logged so far. Who asks for them expects some.</summary>
    protected List<string> Errors
    {
        get
        {
            mExpectsErrors = true;
            // Lines reach their listeners with the next frame.
            Host.Step(0);
            return [.. mErrors.Select(line => line.Text)];
        }
    }

    protected void Step(int frames = 1, float seconds = 1 / 30f)
    {
        for (int i = 0; i < frames; i++)
            Host.Step(seconds);
    }

    public virtual void Dispose()
    {
        Host.Dispose();
        GC.SuppressFinalize(this);
        if (mExpectsErrors)
            return;
        Assert.Empty(mErrors.Select(line => line.Level is LogLevel.Exception ? line.Stack : line.Text));
    }
}

[CollectionDefinition(WorldTest.NAME, DisableParallelization = true)]
public sealed class WorldCollection;
