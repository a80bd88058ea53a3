using System.Diagnostics;
using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

/// <summary>Waits for what threads, servers and other programs do, as long as a busy machine may need and no longer.</summary>
internal static class Patience
{
    public static readonly TimeSpan LONGEST = TimeSpan.FromSeconds(30);
    /// <summary>As many frames as two minutes of play have: ways and fights need them, however long each one takes.</summary>
    private const int FEWEST_TRIES = 3600;

    /// <param name="what">"the roles"; without it the condition as it is written.</param>
    /// <param name="state">Said besides when it doesn't come.</param>
    public static void Until(Func<bool> holds, [CallerArgumentExpression(nameof(holds))] string what = "",
        Func<string>? state = null)
    {
        var pause = new SpinWait();
        long start = Stopwatch.GetTimestamp();
        for (int tries = 1; !holds(); tries++)
        {
            pause.SpinOnce();
            if (tries >= FEWEST_TRIES && Stopwatch.GetElapsedTime(start) > LONGEST)
                Assert.Fail($"still waiting for {what}{state?.Invoke()}");
        }
    }
}
