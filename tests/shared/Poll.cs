using System.Diagnostics;
using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Waits for what threads, servers and other programs do. The time limit is long enough for a busy machine.
/// </summary>
internal static class Poll
{
    public static readonly TimeSpan TIMEOUT = TimeSpan.FromSeconds(30);
    /// <summary>
    /// A wait fails only after this many checks, even when the time is over. With one frame for each check that is two minutes of
    /// play, which walks and fights can need, however long the machine takes for a frame.
    /// </summary>
    private const int MIN_CHECKS = 3600;

    /// <summary>Checks a condition again and again until it holds. Fails the test if that takes too long.</summary>
    /// <param name="what">What the test waits for, for the message of a failure: "the roles". By default the code of the condition.</param>
    /// <param name="getState">Returns what the message of a failure says after that.</param>
    public static void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "",
        Func<string>? getState = null)
    {
        var pause = new SpinWait();
        long start = Stopwatch.GetTimestamp();
        int checks = 1;
        while (!condition())
        {
            pause.SpinOnce();
            if (checks >= MIN_CHECKS && Stopwatch.GetElapsedTime(start) > TIMEOUT)
                Assert.Fail($"still waiting for {what}{getState?.Invoke()}");
            checks++;
        }
    }
}
