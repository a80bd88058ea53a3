namespace Kestrun.Server;

/// <summary>
/// Limits how often a client can do something, such as sending a request. The client needs a permit each time, and gets
/// new permits as the world advances. If it has none left, the server doesn't refuse anything, but reads the client's
/// next request later. So the client can't slow down the game for others.
/// </summary>
/// <param name="max">The highest number of permits that the client can save up.</param>
/// <param name="refill">The number of permits that are added each time.</param>
/// <param name="period">The number of steps of the world after which permits are added.</param>
/// <param name="first">The number of permits at the start; null for the highest number.</param>
internal sealed class RateLimiter(int max, int refill, int period = 1, int? first = null)
{
    private readonly SemaphoreSlim mAvailable = new(first ?? max, max);
    private int mStepCount;

    /// <summary>Takes some permits, and waits until enough of them are available.</summary>
    public async Task Acquire(int count, CancellationToken end)
    {
        for (int i = 0; i < count; i++)
            await mAvailable.WaitAsync(end);
    }

    /// <summary>Adds permits. Must be called after each step of the world.</summary>
    public void OnStep()
    {
        mStepCount++;
        int missing = max - mAvailable.CurrentCount;
        if (mStepCount % period == 0 && missing > 0)
            mAvailable.Release(Math.Min(refill, missing));
    }
}
