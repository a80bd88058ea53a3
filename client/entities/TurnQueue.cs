namespace Kestrun.Entity;

/// <summary>
/// Entities that wait for their turn. Whoever fails keeps his place and tries again with the next turn, but not for ever.
/// </summary>
/// <param name="take">What happens with whoever's turn it is.</param>
/// <param name="giveUp">What happens with him after his last try.</param>
internal sealed class TurnQueue(Action<long> take, Action<long, Exception> giveUp)
{
    private const int MOST_TRIES = 3;

    private readonly List<long> mIds = [];
    /// <summary>Whoever failed the last time, and how often.</summary>
    private long mFailing;
    private int mFailures;

    public int Count => mIds.Count;
    public long this[int place] => mIds[place];

    public void Add(long id) => mIds.Add(id);
    public bool Remove(long id) => mIds.Remove(id);
    public bool Contains(long id) => mIds.Contains(id);

    public void Clear()
    {
        mIds.Clear();
        mFailures = 0;
    }

    public void TakeTurn(int place)
    {
        long id = mIds[place];
        if (id != mFailing)
            (mFailing, mFailures) = (id, 0);
        try
        {
            take(id);
        }
        catch (Exception e) when (++mFailures == MOST_TRIES)
        {
            giveUp(id, e);
        }
        mFailures = 0;
        // Meanwhile others may have come, or all been sent away.
        mIds.Remove(id);
    }
}
