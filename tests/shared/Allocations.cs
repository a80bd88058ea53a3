using Xunit;

namespace Engine.Tests;

internal static class Allocations
{
    private const int TRIES = 3;

    /// <summary>
    /// The action allocates nothing once it has run a few times. What the system tells a window now and then may take something once.
    /// </summary>
    public static void AssertNone(Action action)
    {
        for (int i = 0; i < 10; i++)
            action();
        long allocated = 1;
        for (int i = 0; i < TRIES && allocated > 0; i++)
            allocated = Measure(action);
        Assert.Equal(0, allocated);
    }

    private static long Measure(Action action)
    {
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 100; i++)
            action();
        return GC.GetAllocatedBytesForCurrentThread() - before;
    }
}
