using System.Runtime.CompilerServices;
using System.Runtime.ExceptionServices;
using Xunit;
using Xunit.Sdk;

namespace Engine.Tests;

/// <summary>
/// The base of tests that need the engine's world. A process has only one, so these tests run one after another, and each gets a host
/// of its own. An error in the log that a test doesn't expect fails the test.
/// </summary>
[Collection(NAME)]
public abstract class WorldTest : IDisposable
{
    public const string NAME = "World";

    private readonly List<LogLine> mErrors = [];
    /// <summary>A logged error that contains one of these texts is expected.</summary>
    private readonly List<string> mExpectedTexts = [];
    private TestFolder? mFolder;
    private bool mHasFailed;

    protected WorldTest()
    {
        // If the constructor of an earlier test failed, its host is still there.
        Host.Current?.Dispose();
        Host = StartHost(Options);
        AppDomain.CurrentDomain.FirstChanceException += OnExceptionThrown;
    }

    protected Host Host { get; private set; }

    /// <summary>A temporary folder for this test. The first access creates it.</summary>
    protected TestFolder Folder => mFolder ??= new TestFolder();

    protected virtual HostOptions Options => new();

    /// <summary>The time in seconds that passes for the engine with each frame of <see cref="Until"/>.</summary>
    protected virtual float FrameTime => 1 / 30f;

    /// <summary>The state of the test, which <see cref="Until"/> adds to the message when it fails.</summary>
    protected virtual string StateDescription => "";

    private bool HasUnexpectedErrors => !mErrors.TrueForAll(line => mExpectedTexts.Exists(line.Text.Contains));

    /// <summary>The errors logged so far. From the first access on, the test expects errors, so none of them fails it.</summary>
    protected List<string> Errors
    {
        get
        {
            ExpectErrors();
            // The log passes new lines on with the next frame.
            Host.Step(0);
            return [.. mErrors.Select(line => line.Text)];
        }
    }

    /// <summary>Runs frames.</summary>
    /// <param name="seconds">The time that passes with each frame.</param>
    protected void Step(int frames = 1, float seconds = 1 / 30f)
    {
        for (int i = 0; i < frames; i++)
        {
            Host.Step(seconds);
            OnStep(seconds);
        }
    }

    /// <summary>Ends the program as a player does, and starts it again with the same folders.</summary>
    protected void QuitAndRestart()
    {
        App.Quit();
        Step();
        Host.Dispose();
        Host = StartHost(Host.Options);
    }

    /// <summary>Called after each frame. A test that runs servers or the like beside the engine updates them here.</summary>
    protected virtual void OnStep(float seconds)
    {
    }

    /// <summary>Called before each frame of <see cref="Until"/>. A test can do here what a player would do while waiting.</summary>
    protected virtual void OnWait()
    {
    }

    /// <summary>
    /// Runs frames until a condition holds that threads, servers or other programs bring about. Fails the test if that takes too long, or
    /// at once if an unexpected error is logged.
    /// </summary>
    /// <param name="what">What the test waits for, for the message of a failure: "the roles". By default the code of the condition.</param>
    protected void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "")
    {
        Poll.Until(IsFulfilled, what, () => StateDescription);

        bool IsFulfilled()
        {
            if (condition())
                return true;
            OnWait();
            Step(1, FrameTime);
            if (HasUnexpectedErrors)
                FailWithErrors($"While waiting for {what}{StateDescription}:\n");
            return false;
        }
    }

    /// <summary>Logged errors that contain one of these texts don't fail the test. Without texts, no error fails it.</summary>
    protected void ExpectErrors(params string[] texts) => mExpectedTexts.AddRange(texts.Length == 0 ? [""] : texts);

    public virtual void Dispose()
    {
        Host.Dispose();
        mFolder?.Dispose();
        GC.SuppressFinalize(this);
        AppDomain.CurrentDomain.FirstChanceException -= OnExceptionThrown;
        if (HasUnexpectedErrors)
            FailWithErrors("");
        // The message of a failed assertion shortens long texts, so show the logged errors in full.
        if (mHasFailed && mErrors.Count > 0)
            FailWithErrors("The errors in the log: ");
    }

    private Host StartHost(HostOptions options)
    {
        var host = new Host(options);
        // The log keeps the lines of tests without a world until there is a host. These older lines don't belong to this test.
        DateTime start = DateTime.Now;
        Log.Received += line =>
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception && line.Time >= start)
                mErrors.Add(line);
        };
        return host;
    }

    /// <summary>Fails the test with the full text of all logged errors, and forgets these, so that they are shown only once.</summary>
    private void FailWithErrors(string title)
    {
        string errors = string.Join('\n', mErrors.Select(line => line.Level is LogLevel.Exception ? line.Stack : line.Text));
        mErrors.Clear();
        Assert.Fail(title + errors);
    }

    private void OnExceptionThrown(object? sender, FirstChanceExceptionEventArgs args) =>
        mHasFailed |= args.Exception is XunitException;
}

[CollectionDefinition(WorldTest.NAME, DisableParallelization = true)]
public sealed class WorldCollection;
