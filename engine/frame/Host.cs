using System.Diagnostics;

namespace Engine;

public sealed record HostOptions
{
    public string Title { get; init; } = "";
    public int Width { get; init; } = 1136;
    public int Height { get; init; } = 640;
    /// <summary>True to open a window. Without a window nothing is drawn, but everything else works the same.</summary>
    public bool Window { get; init; }
    /// <summary>True if the player can resize the window, and switch to full screen with F11 or Alt+Enter.</summary>
    public bool IsResizable { get; init; }
    /// <summary>
    /// The folders that <see cref="App.PackagePath"/>, <see cref="App.DataPath"/> and the like return; null for the
    /// default folders.
    /// </summary>
    public string? PackagePath { get; init; }
    public string? DataPath { get; init; }
    /// <summary>
    /// A time in milliseconds. Frames that take longer are logged with their slowest steps; null to log none.
    /// </summary>
    public int? SlowFrameMilliseconds { get; init; }
    /// <summary>
    /// True to draw as on a machine with a graphics card, false to draw with less effort as on a machine without one.
    /// Null checks the hardware. The other values let developers try out both on any machine.
    /// </summary>
    public bool? HasGraphicsCard { get; init; }
}

/// <summary>
/// Runs the frame loop. A process can have only one host at a time. Disposing it destroys all objects and resets all
/// static fields of the engine, so that the next test starts from scratch.
/// </summary>
public sealed class Host : IDisposable
{
    /// <summary>
    /// The longest time in seconds by which a single frame advances the game. So the game doesn't jump ahead after a
    /// frame that took very long.
    /// </summary>
    private const float MAX_FRAME_TIME = 1 / 3f;

    /// <summary>
    /// The frame rate while the image doesn't change and <see cref="Time.TargetRate"/> sets no limit.
    /// </summary>
    private const int IDLE_RATE = 60;

    /// <summary>
    /// The frame rate while the window is minimized. It is enough for network messages and causes hardly any load.
    /// </summary>
    private const int MINIMIZED_RATE = 10;

    /// <summary>The time in seconds by which a sleep may take longer than requested.</summary>
    private const double SLEEP_MARGIN = 0.0015;

    /// <summary>The longest sleep between two checks for input, in seconds. It is shorter than any click.</summary>
    private const double MAX_SLEEP = 0.004;

    /// <summary>The shortest time in seconds that a thread can sleep.</summary>
    private const double MIN_SLEEP = 0.001;

    private readonly SlowFrameLogger? mSlowFrames;
    private bool mIsInFrame;

    public Host(HostOptions options)
    {
        if (Current is not null)
            throw new InvalidOperationException("There is a host already; dispose it first.");
        Options = options;
        mSlowFrames = options.SlowFrameMilliseconds is { } limit ? new SlowFrameLogger(limit) : null;
        Current = this;
        Screen.Initialize(options.Width, options.Height);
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
        double previousStart = 0;
        while (!Behaviours.HaveQuit)
        {
            double start = clock.Elapsed.TotalSeconds;
            float elapsed = (float)(start - previousStart);
            previousStart = start;
            if (Behaviours.ArePaused && !App.RunInBackground)
                FrameOrder.RunMinimizedFrame();
            else
                RunFrame(elapsed, Math.Min(elapsed, MAX_FRAME_TIME));

            int rate = GetFrameRate();
            if (rate > 0)
                WaitUntil(clock, start + 1.0 / rate);
        }
    }

    /// <summary>Runs a single frame, and advances the engine's clocks by this many seconds.</summary>
    public void Step(float seconds = 1 / 30f) => RunFrame(seconds, seconds);

    /// <summary>
    /// Runs a single frame in which the game time advances by less than the real time, as after a very long frame.
    /// </summary>
    public void Step(float realSeconds, float gameSeconds) => RunFrame(realSeconds, gameSeconds);

    public void Dispose()
    {
        if (Current != this)
            return;
        FrameOrder.ResetEngine();
        if (HasWindow)
            Window.Close();
        Current = null;
    }

    /// <summary>Returns the number of frames per second at which to run now; 0 for as many as possible.</summary>
    private static int GetFrameRate()
    {
        if (Behaviours.ArePaused)
            return MINIMIZED_RATE;
        if (Time.TargetRate > 0)
            return Time.TargetRate;
        return WindowImage.IsUnchanged ? IDLE_RATE : 0;
    }

    private void RunFrame(float realSeconds, float gameSeconds)
    {
        if (mIsInFrame)
            throw new InvalidOperationException("A frame can't run within a frame.");
        mIsInFrame = true;
        Time.Advance(realSeconds, gameSeconds);
        FrameOrder.Run(mSlowFrames);
        mIsInFrame = false;
    }

    /// <summary>
    /// Waits for the next frame. Sleeps most of the time, and then waits in a loop so that the frame starts exactly on
    /// time. While the image doesn't change, it only sleeps, because nobody notices a late frame then. Checks for input
    /// after each sleep, because macOS loses clicks that begin and end between two checks.
    /// </summary>
    private static void WaitUntil(Stopwatch clock, double due)
    {
        while (true)
        {
            double remaining = due - clock.Elapsed.TotalSeconds;
            if (remaining <= 0)
                return;
            // Wake up a little early, and wait for the rest of the time in a loop. While the image doesn't change, a late
            // frame isn't noticeable, so sleep the whole time, even if the remaining time is shorter than any sleep.
            double sleep = WindowImage.IsUnchanged ? Math.Max(remaining, MIN_SLEEP) : remaining - SLEEP_MARGIN;
            // Wake up often to check for clicks. The paused game doesn't need them.
            if (!Behaviours.ArePaused)
                sleep = Math.Min(sleep, MAX_SLEEP);
            int milliseconds = (int)(sleep * 1000);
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
