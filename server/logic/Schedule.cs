namespace Kestrun.Server;

/// <summary>The world's time, and what is to happen later.</summary>
/// <param name="begin">Does what has fallen due.</param>
internal sealed class Schedule(Action<Action> begin)
{
    private readonly PriorityQueue<Action, (double Time, int Order)> mEvents = new();
    private int mOrder;

    /// <summary>Seconds since the world began.</summary>
    public double Now { get; private set; }

    /// <summary>What falls due at the same time happens in the order in which it was said.</summary>
    public void After(double seconds, Action happens) => mEvents.Enqueue(happens, (Now + seconds, mOrder++));

    public void Every(double seconds, Action happens)
    {
        After(seconds, happens);
        // By itself, so that it goes on whatever goes wrong with the other.
        After(seconds, () => Every(seconds, happens));
    }

    public void Step(double seconds)
    {
        Now += seconds;
        while (mEvents.TryPeek(out Action? happens, out (double Time, int) due) && due.Time <= Now)
        {
            mEvents.Dequeue();
            begin(happens);
        }
    }
}
