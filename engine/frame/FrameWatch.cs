/*
 * Times each step separately while Guard catches its exceptions, so a failing step is still
 * measured and the later ones still run.
 */
using System.Diagnostics;

namespace Engine;

/// <summary>Runs frames and says in the log which of them took too long, and which steps took most of it.</summary>
internal sealed class FrameWatch(int longest)
{
    private const int SHOWN = 3;

    private readonly List<(double Milliseconds, Action Step)> mSteps = [];

    public void Run(Action[] steps)
    {
        // The list is reused, so the previous frame's steps must go first.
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
        // Both values are milliseconds; a frame exactly at the limit isn't logged.
        if (whole <= longest)
            return;
        IEnumerable<string> dearest = mSteps.OrderByDescending(step => step.Milliseconds).Take(SHOWN).Select(Describe);
        Log.Plain($"Frame {Time.Frame} took {whole:F0} ms: {string.Join(", ", dearest)}");
    }

    /// <summary>
    /// For example, 12.3 ms in Window.Poll gives "12 Window.Poll".
    /// </summary>
    private static string Describe((double Milliseconds, Action Step) step) =>
        $"{step.Milliseconds:F0} {step.Step.Method.DeclaringType!.Name}.{step.Step.Method.Name}";
}
