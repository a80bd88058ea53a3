using System.Diagnostics;

namespace Engine;

/// <summary>
/// Runs frames, and logs those that take longer than a limit in milliseconds, with their slowest steps.
/// </summary>
internal sealed class SlowFrameLogger(int limit)
{
    private const int LOGGED_STEPS = 3;

    private readonly List<(double Milliseconds, Action Step)> mSteps = [];

    public void Run(Action[] steps)
    {
        mSteps.Clear();
        double total = 0;
        foreach (Action step in steps)
        {
            long start = Stopwatch.GetTimestamp();
            Guard.Run(step);
            double elapsed = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            mSteps.Add((elapsed, step));
            total += elapsed;
        }
        if (total <= limit)
            return;
        IEnumerable<string> slowest = mSteps.OrderByDescending(step => step.Milliseconds).Take(LOGGED_STEPS).Select(Describe);
        Log.Info($"Frame {Time.Frame} took {total:F0} ms: {string.Join(", ", slowest)}");
    }

    private static string Describe((double Milliseconds, Action Step) step) =>
        $"{step.Milliseconds:F0} {step.Step.Method.DeclaringType!.Name}.{step.Step.Method.Name}";
}
