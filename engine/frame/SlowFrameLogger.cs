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
        double whole = 0;
        foreach (Action step in steps)
        {
            long start = Stopwatch.GetTimestamp();
            Guard.Run(step);
            double took = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
            mSteps.Add((took, step));
            whole += took;
        }
        if (whole <= limit)
            return;
        IEnumerable<string> slowest = mSteps.OrderByDescending(step => step.Milliseconds).Take(LOGGED_STEPS).Select(Describe);
        Log.Info($"Frame {Time.Frame} took {whole:F0} ms: {string.Join(", ", slowest)}");
    }

    private static string Describe((double Milliseconds, Action Step) step) =>
        $"{step.Milliseconds:F0} {step.Step.Method.DeclaringType!.Name}.{step.Step.Method.Name}";
}
