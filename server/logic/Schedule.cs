namespace Kestrun.Server;

/// <summary>The clock of the world, with the actions that are planned for later.</summary>
/// <param name="run">Runs an action when its time has come.</param>
internal sealed class Schedule(Action<Action> run)
{
    private readonly PriorityQueue<Action, (double Time, int Order)> mActions = new();
    private int mNextOrder;

    /// <summary>
    /// The seconds that have passed in the world. The clock stands still while no players are in the game.
    /// </summary>
    public double Now { get; private set; }

    /// <summary>
    /// Runs an action after some seconds. Actions for the same time run in the order in which they were added.
    /// </summary>
    public void RunAfter(double seconds, Action action) => mActions.Enqueue(action, (Now + seconds, mNextOrder++));

    public void RunEvery(double seconds, Action action)
    {
        RunAfter(seconds, action);
        // Plan the next time in an action of its own, so that an exception in the first one doesn't end the series.
        RunAfter(seconds, () => RunEvery(seconds, action));
    }

    public void Step(double seconds)
    {
        Now += seconds;
        while (mActions.TryPeek(out Action? action, out (double Time, int) due) && due.Time <= Now)
        {
            mActions.Dequeue();
            run(action);
        }
    }
}
