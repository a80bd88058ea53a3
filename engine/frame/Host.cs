using System.Diagnostics;

namespace Engine;

public sealed record HostOptions
{
    public string Title { get; init; } = "";
    public int Width { get; init; } = 1136;
    public int Height { get; init; } = 640;
    /// <summary>Without a window drawing is skipped and everything else is the same.</summary>
    public bool Window { get; init; }
    /// <summary>Where <see cref="App.DataPath"/> and the like lie; null for the platform's own places.</summary>
    public string? PackagePath { get; init; }
    public string? DataPath { get; init; }
}

/// <summary>
/// Owns the frame loop and the world: one to a process at a time. Disposing it destroys every object and puts every
/// static of the engine back to its start, so that tests can begin anew.
/// </summary>
public sealed class Host : IDisposable
{
    /// <summary>The game sees at most this much of a long stall, so that it doesn't leap ahead after one.</summary>
    private const float LONGEST_FRAME = 1 / 3f;

    /// <summary>Shorter than any click.</summary>
    private const double LONGEST_SLEEP = 0.004;

    private float mFixedRest;
    private bool mIsStepping;
    private bool mHasQuit;
    private bool mIsPaused;

    public Host(HostOptions options)
    {
        if (Current is not null) throw new InvalidOperationException("There is a host already; dispose it first.");
        Options = options;
        Current = this;
        if (!options.Window) return;
        try { Window.Open(options); }
        catch
        {
            Current = null;
            throw;
        }
    }

    public static Host? Current { get; private set; }
    public HostOptions Options { get; }
    public bool HasWindow => Options.Window && Window.IsOpen;

    /// <summary>Runs frames until the application quits.</summary>
    public void Run()
    {
        var clock = Stopwatch.StartNew();
        double last = 0;
        while (!mHasQuit)
        {
            double now = clock.Elapsed.TotalSeconds;
            float passed = (float)(now - last);
            last = now;
            if (mIsPaused && !App.RunInBackground) Idle();
            else Frame(passed, Math.Min(passed, LONGEST_FRAME));
            if (Time.TargetRate > 0) WaitUntil(clock, now + 1.0 / Time.TargetRate);
        }
    }

    /// <summary>Runs one frame by hand, with the engine's clocks moved on by so many seconds.</summary>
    public void Step(float seconds = 1 / 30f) => Frame(seconds, seconds);

    public void Dispose()
    {
        if (Current != this) return;
        SceneTree.Clear(persistentToo: true);
        ResetWorld();
        Stages.Reset();
        if (HasWindow) Window.Close();
        Current = null;
    }

    private static void ResetWorld()
    {
        Behaviours.Reset();
        Repeats.Reset();
        Routines.Reset();
        Doomed.Reset();
        Scenes.Reset();
        Layers.Reset();
        Time.Reset();
    }

    private void Frame(float real, float played)
    {
        if (mIsStepping) throw new InvalidOperationException("A frame can't run within a frame.");
        mIsStepping = true;
        try { RunStages(real, played); }
        finally { mIsStepping = false; }
    }

    /// <summary>Nobody sees the game, and it needn't go on: only the window is listened to.</summary>
    private void Idle()
    {
        Stages.Run(FrameStage.Input);
        NoticePause();
        QuitIfAsked();
    }

    private void NoticePause()
    {
        if (mIsPaused == Window.IsMinimized) return;
        mIsPaused = !mIsPaused;
        Behaviours.AppPause(mIsPaused);
    }

    private void QuitIfAsked()
    {
        if (!App.IsQuitting || mHasQuit) return;
        mHasQuit = true;
        Behaviours.AppQuit();
    }

    private void RunStages(float real, float played)
    {
        Time.Advance(real, played);
        Stages.Run(FrameStage.Input);
        NoticePause();
        Stages.Run(FrameStage.Requests);
        Stages.Run(FrameStage.Agents);

        Behaviours.Start();
        RunFixedSteps();
        Behaviours.Frame();
        Repeats.Run();
        Routines.Run();

        Stages.Run(FrameStage.Animation);
        Stages.Run(FrameStage.Effects);
        Stages.Run(FrameStage.Audio);
        Behaviours.Late();
        Stages.Run(FrameStage.Layout);
        Stages.Run(FrameStage.Cameras);
        Stages.Run(FrameStage.Canvases);
        Behaviours.Gui();
        Stages.Run(FrameStage.Present);

        Routines.RunFrameEnd();
        Window.Present();
        Scenes.Change();
        Doomed.BuryAll();
        Routines.FinishFrame();
        QuitIfAsked();
    }

    private void RunFixedSteps()
    {
        if (Time.FixedDelta <= 0) return;
        // A hair more than what passed: rounding must not cost a step now and then.
        mFixedRest += Time.Delta;
        while (mFixedRest >= Time.FixedDelta * 0.9999f)
        {
            mFixedRest -= Time.FixedDelta;
            Behaviours.Fixed();
        }
    }

    /// <summary>
    /// Sleeps most of the time and spins the rest, for a sleep may last a millisecond or so too long. Looks at the window
    /// now and then: a click that begins and ends between two looks is lost.
    /// </summary>
    private static void WaitUntil(Stopwatch clock, double due)
    {
        while (due - clock.Elapsed.TotalSeconds is > 0 and double left)
        {
            if (left > 0.002)
            {
                Thread.Sleep((int)(Math.Min(left - 0.0015, LONGEST_SLEEP) * 1000));
                Window.Poll();
            }
            else Thread.SpinWait(50);
        }
    }
}
