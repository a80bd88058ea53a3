using System.Runtime.CompilerServices;
using System.Runtime.ExceptionServices;
using Xunit;
using Xunit.Sdk;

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
    /// <summary>Errors that hold one of these are part of the test.</summary>
    private readonly List<string> mExpected = [];
    private TestFolder? mFolder;
    private bool mHasFailed;

    protected WorldTest()
    {
        // The constructor of a test that has failed leaves one.
        Host.Current?.Dispose();
        Host = Begin(Options);
        AppDomain.CurrentDomain.FirstChanceException += NoteFailure;
    }

    protected Host Host { get; private set; }

    /// <summary>A folder of the test's own, made when it is first asked for.</summary>
    protected TestFolder Folder => mFolder ??= new TestFolder();

    protected virtual HostOptions Options => new();

    /// <summary>By so many seconds the engine's clocks move on with each frame of <see cref="Until"/>.</summary>
    protected virtual float Pace => 1 / 30f;

    /// <summary>What <see cref="Until"/> says besides when something doesn't come.</summary>
    protected virtual string Whereabouts => "";

    private bool HasStrangeErrors => !mErrors.TrueForAll(line => mExpected.Exists(line.Text.Contains));

    /// <summary>The errors logged so far. Who asks for them expects some.</summary>
    protected List<string> Errors
    {
        get
        {
            ExpectErrors();
            // Lines reach their listeners with the next frame.
            Host.Step(0);
            return [.. mErrors.Select(line => line.Text)];
        }
    }

    protected void Step(int frames = 1, float seconds = 1 / 30f)
    {
        for (int i = 0; i < frames; i++)
        {
            Host.Step(seconds);
            OnStep(seconds);
        }
    }

    /// <summary>The player quits. What comes next is another day, with the same folders.</summary>
    protected void QuitAndReturn()
    {
        App.Quit();
        Step();
        Host.Dispose();
        Host = Begin(Host.Options);
    }

    /// <summary>A frame has passed. What a test runs beside the engine can keep pace with it here.</summary>
    protected virtual void OnStep(float seconds)
    {
    }

    /// <summary>Here a test can do what a player would while he waits.</summary>
    protected virtual void OnWait()
    {
    }

    /// <summary>
    /// Lets frames pass until something holds that threads, servers or other programs bring about. An error that the test
    /// doesn't expect ends the wait.
    /// </summary>
    /// <param name="what">"the roles"; without it the condition as it is written.</param>
    protected void Until(Func<bool> holds, [CallerArgumentExpression(nameof(holds))] string what = "") => Patience.Until(() =>
    {
        if (holds())
            return true;
        OnWait();
        Step(1, Pace);
        if (HasStrangeErrors)
            ShowErrors($"While waiting for {what}{Whereabouts}:\n");
        return false;
    }, what, () => Whereabouts);

    /// <summary>Errors with one of these texts in them are part of the test; without any, all are.</summary>
    protected void ExpectErrors(params string[] texts) => mExpected.AddRange(texts.Length == 0 ? [""] : texts);

    public virtual void Dispose()
    {
        Host.Dispose();
        mFolder?.Dispose();
        GC.SuppressFinalize(this);
        AppDomain.CurrentDomain.FirstChanceException -= NoteFailure;
        if (HasStrangeErrors)
            ShowErrors("");
        // Assertions shorten what they compare.
        if (mHasFailed && mErrors.Count > 0)
            ShowErrors("The errors in the log: ");
    }

    private Host Begin(HostOptions options)
    {
        var host = new Host(options);
        // Tests without a world may have left lines that wait for the first one.
        DateTime start = DateTime.Now;
        Log.Received += line =>
        {
            if (line.Level is LogLevel.Error or LogLevel.Exception && line.Time >= start)
                mErrors.Add(line);
        };
        return host;
    }

    /// <summary>Whole, for the end of a line often says what it is about; and once.</summary>
    private void ShowErrors(string title)
    {
        string errors = string.Join('\n', mErrors.Select(line => line.Level is LogLevel.Exception ? line.Stack : line.Text));
        mErrors.Clear();
        Assert.Fail(title + errors);
    }

    private void NoteFailure(object? sender, FirstChanceExceptionEventArgs thrown) =>
        mHasFailed |= thrown.Exception is XunitException;
}

[CollectionDefinition(WorldTest.NAME, DisableParallelization = true)]
public sealed class WorldCollection;
