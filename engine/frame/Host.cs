using System.Diagnostics;

namespace Engine;

public sealed record HostOptions
{
    public string Title { get; init; } = "";
    public int Width { get; init; } = 1136;
    public int Height { get; init; } = 640;
    /// <summary>Without a window drawing is skipped and everything else is the same.</summary>
    public bool Window { get; init; }
    /// <summary>The player may give the window another size, and covers the monitor with it by F11 or Alt+Enter.</summary>
    public bool IsResizable { get; init; }
    /// <summary>Where <see cref="App.DataPath"/> and the like lie; null for the platform's own places.</summary>
    public string? PackagePath { get; init; }
    public string? DataPath { get; init; }
    /// <summary>Milliseconds. The log says which frames took longer, and what with.</summary>
    public int? LongestFrame { get; init; }
    /// <summary>
    /// Whether to draw as with a graphics card, or as where a processor does its work; null for what there is. Either way can be
    /// looked at on any machine.
    /// </summary>
    public bool? HasGraphicsCard { get; init; }
}

/// <summary>
/// Owns the frame loop and the world: one to a process at a time. Disposing it destroys every object and puts every
/// static of the engine back to its start, so that tests can begin anew.
/// </summary>
public sealed class Host : IDisposable
{
    /// <summary>The game sees at most this much of a long stall, so that it doesn't leap ahead after one.</summary>
    private const float LONGEST_FRAME = 1 / 3f;

    /// <summary>Frames a second while the picture stands still and nothing else holds them back.</summary>
    private const int STILL_RATE = 60;

    /// <summary>While the window lies in the task bar: enough for what others tell, and next to nothing for the machine.</summary>
    private const int UNSEEN_RATE = 10;

    /// <summary>A sleep may last so much too long.</summary>
    private const double LATENESS = 0.0015;

    /// <summary>Shorter than any click.</summary>
    private const double LONGEST_SLEEP = 0.004;

    private readonly FrameWatch? mWatch;
    private bool mIsStepping;

    public Host(HostOptions options)
    {
        if (Current is not null)
            throw new InvalidOperationException("There is a host already; dispose it first.");
        Options = options;
        mWatch = options.LongestFrame is { } longest ? new FrameWatch(longest) : null;
        Current = this;
        Screen.Begin(options.Width, options.Height);
        if (!options.Window)
            return;
        try
        {
            Window.Open(options);
        }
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
        while (!Behaviours.HaveQuit)
        {
            double now = clock.Elapsed.TotalSeconds;
            float passed = (float)(now - last);
            last = now;
            if (Behaviours.ArePaused && !App.RunInBackground)
                FrameOrder.RunUnseen();
            else
                Frame(passed, Math.Min(passed, LONGEST_FRAME));
            int rate = Behaviours.ArePaused ? UNSEEN_RATE
                : Time.TargetRate > 0 || !Picture.IsKept ? Time.TargetRate
                : STILL_RATE;
            if (rate > 0)
                WaitUntil(clock, now + 1.0 / rate);
        }
    }

    /// <summary>Runs one frame by hand, with the engine's clocks moved on by so many seconds.</summary>
    public void Step(float seconds = 1 / 30f) => Frame(seconds, seconds);

    /// <summary>The same for a frame of whose seconds the game sees only some, as after a long one.</summary>
    public void Step(float real, float played) => Frame(real, played);

    public void Dispose()
    {
        if (Current != this)
            return;
        FrameOrder.End();
        if (HasWindow)
            Window.Close();
        Current = null;
    }

    private void Frame(float real, float played)
    {
        if (mIsStepping)
            throw new InvalidOperationException("A frame can't run within a frame.");
        mIsStepping = true;
        Time.Advance(real, played);
        FrameOrder.Run(mWatch);
        mIsStepping = false;
    }

    /// <summary>
    /// Sleeps most of the time and spins the rest; where the picture stands still nobody sees a frame that comes late.
    /// Looks at the window now and then: on macOS a click that begins and ends between two looks is lost.
    /// </summary>
    private static void WaitUntil(Stopwatch clock, double due)
    {
        while (due - clock.Elapsed.TotalSeconds is > 0 and double left)
        {
            double spare = Picture.IsKept ? Math.Max(left, 0.001) : left - LATENESS;
            int milliseconds = (int)((Behaviours.ArePaused ? spare : Math.Min(spare, LONGEST_SLEEP)) * 1000);
            if (milliseconds > 0)
            {
                Thread.Sleep(milliseconds);
                Window.Poll();
            }
            else
                Thread.SpinWait(50);
        }
    }
}
