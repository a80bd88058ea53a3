using Xunit;

namespace Engine.Tests;

internal static class Allocations
{
    private const int WARM_UP_CALLS = 10;
    private const int MEASURED_CALLS = 100;
    private const int MAX_TRIES = 3;

    /// <summary>
    /// Fails if the action still allocates memory after it has run a few times. Messages from the system to a window can allocate
    /// something now and then, so one of several tries without any allocation is enough.
    /// </summary>
    public static void AssertNone(Action action)
    {
        for (int i = 0; i < WARM_UP_CALLS; i++)
            action();

        long allocatedBytes = Measure(action);
        for (int tries = 1; tries < MAX_TRIES && allocatedBytes > 0; tries++)
            allocatedBytes = Measure(action);
        Assert.Equal(0, allocatedBytes);
    }

    private static long Measure(Action action)
    {
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < MEASURED_CALLS; i++)
            action();
        return GC.GetAllocatedBytesForCurrentThread() - before;
    }
}
