using Engine;
using Xunit;

namespace Kestrun.Tests;

/// <summary>
/// The base of tests that need the engine's world. There is one to a process, so these tests run one after another, each
/// with a world of its own.
/// </summary>
[Collection(NAME)]
public abstract class WorldTest : IDisposable
{
    public const string NAME = "World";

    private readonly List<string> mErrors = [];

    protected WorldTest()
    {
        Host = new Host(new HostOptions());
        Log.Received += line =>
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception)
                mErrors.Add(line.Text);
        };
    }

    protected Host Host { get; }

    /// <summary>The errors logged so far.</summary>
    protected List<string> Errors
    {
        get
        {
            // Lines reach their listeners with the next frame.
            Host.Step(0);
            return mErrors;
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
    }
}

[CollectionDefinition(WorldTest.NAME, DisableParallelization = true)]
public sealed class WorldCollection;
