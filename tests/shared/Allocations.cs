using Xunit;

namespace Engine.Tests;

internal static class Allocations
{
    /// <summary>The action allocates nothing once it has run a few times.</summary>
    public static void AssertNone(Action action)
    {
        for (int i = 0; i < 10; i++)
            action();
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 100; i++)
            action();
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
    }
}
