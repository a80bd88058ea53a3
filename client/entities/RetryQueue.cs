namespace Kestrun.Entity;

/// <summary>
/// A queue of entity IDs that are processed one at a time. An ID that causes an error keeps its place and is tried again
/// in the next turn. After <see cref="MAX_TRIES"/> errors, it is removed.
/// </summary>
/// <param name="process">Processes an ID.</param>
/// <param name="onGiveUp">Called with the last error when an ID has failed too often.</param>
internal sealed class RetryQueue(Action<long> process, Action<long, Exception> onGiveUp)
{
    private const int MAX_TRIES = 3;

    private readonly List<long> mIds = [];
    /// <summary>The ID that was processed last. If that has failed, it is tried again.</summary>
    private long mCurrentId;
    /// <summary>How often <see cref="mCurrentId"/> has failed.</summary>
    private int mFailureCount;

    public int Count => mIds.Count;
    public long this[int index] => mIds[index];

    public void Add(long id) => mIds.Add(id);
    public bool Remove(long id) => mIds.Remove(id);
    public bool Contains(long id) => mIds.Contains(id);

    public void Clear()
    {
        mIds.Clear();
        mFailureCount = 0;
    }

    /// <summary>
    /// Processes the ID at this index and removes it from the queue. If this fails, the error is thrown and the ID
    /// stays in the queue, unless it has failed too often.
    /// </summary>
    public void ProcessAt(int index)
    {
        long id = mIds[index];
        if (id != mCurrentId)
        {
            mCurrentId = id;
            mFailureCount = 0;
        }
        try
        {
            process(id);
        }
        catch (Exception e)
        {
            mFailureCount++;
            // The caller logs the error. The ID keeps its place, so the next call tries it again.
            if (mFailureCount != MAX_TRIES)
                throw;
            onGiveUp(id, e);
        }
        mFailureCount = 0;
        // The queue may have changed during the call, so the index isn't valid any more.
        mIds.Remove(id);
    }
}
