namespace Kestrun.Server;

/// <summary>
/// What clients may do: so much at once, and more with each step of the world. Who wants more waits, and isn't read until then: so
/// nobody is ever refused for it, and nobody floods the others.
/// </summary>
/// <param name="steps">How many it takes until there is more.</param>
/// <param name="first">With how much he begins; null for all of it.</param>
internal sealed class Turns(int most, int more, int steps = 1, int? first = null)
{
    private readonly SemaphoreSlim mLeft = new(first ?? most, most);
    private int mSteps;

    public async Task Take(int count, CancellationToken end)
    {
        for (int i = 0; i < count; i++)
            await mLeft.WaitAsync(end);
    }

    /// <summary>Another step of the world has passed.</summary>
    public void Grant()
    {
        int missing = most - mLeft.CurrentCount;
        if (++mSteps % steps == 0 && missing > 0)
            mLeft.Release(Math.Min(more, missing));
    }
}
