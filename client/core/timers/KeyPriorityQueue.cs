namespace Kestrun;

/// <summary>
/// A binary heap whose entries also have a key to remove them by. Of entries with the same priority the later one may
/// come first: callers rely on this order.
/// </summary>
public class KeyPriorityQueue<K, V, P>
{
    private readonly record struct HeapNode(K Key, V Value, P Priority);

    /// <summary>Stands at index 0, and everywhere behind the last entry.</summary>
    private static readonly HeapNode mPlaceHolder = default;

    private readonly List<HeapNode> mHeaps = [mPlaceHolder];
    private readonly Comparer<P> mPriorityComparer = Comparer<P>.Default;
    private int mSize;

    /// <summary>Another value has come to the head. Values that leave it by themselves are not named.</summary>
    public event EventHandler<KeyPriorityQueueChangedEA<V>>? firstElementChanged;

    public int Count => mSize;
    /// <summary>In the heap's own order.</summary>
    public IReadOnlyList<K> Keys => mHeaps.GetRange(1, mSize).ConvertAll(n => n.Key);
    public IReadOnlyList<V> Values => mHeaps.GetRange(1, mSize).ConvertAll(n => n.Value);

    private V? Head => mSize > 0 ? mHeaps[1].Value : default;

    public void Enqueue(K key, V value, P priority)
    {
        V? oldHead = Head;
        mSize++;
        if (mSize == mHeaps.Count)
            mHeaps.Add(mPlaceHolder);
        SiftUp(mSize, new HeapNode(key, value, priority));
        RaiseIfChanged(oldHead);
    }

    /// <summary>The default value when there is none.</summary>
    public V? Dequeue()
    {
        if (mSize == 0)
            return default;
        V result = mHeaps[1].Value;
        RemoveAt(1);
        RaiseHeadChangedEvent(default, Head);
        return result;
    }

    public V? Peek() => Head;

    /// <summary>Removes the first entry with this key, and returns its value or the default one.</summary>
    public V? Remove(K key)
    {
        for (int i = 1; i <= mSize; i++)
        {
            if (!EqualityComparer<K>.Default.Equals(mHeaps[i].Key, key))
                continue;
            V? oldHead = Head;
            V result = mHeaps[i].Value;
            RemoveAt(i);
            RaiseIfChanged(oldHead);
            return result;
        }
        return default;
    }

    /// <summary>Some value that matches and isn't later than the priority, or the default one.</summary>
    [Given] public V? FindByPriority(P priority, Predicate<V> match) => Search(priority, 1, match);

    public void Clear()
    {
        mHeaps.Clear();
        mHeaps.Add(mPlaceHolder);
        mSize = 0;
    }

    /// <summary>The first comes before the second, or is due together with it.</summary>
    protected virtual bool IsHigher(P p1, P p2) => mPriorityComparer.Compare(p1, p2) <= 0;

    private V? Search(P priority, int i, Predicate<V> match)
    {
        // What stands below a later entry is later still.
        if (i > mSize || !IsHigher(mHeaps[i].Priority, priority))
            return default;
        V value = mHeaps[i].Value;
        if (value is not null && match(value))
            return value;
        V? found = Search(priority, 2 * i, match);
        return EqualityComparer<V>.Default.Equals(found, default) ? Search(priority, 2 * i + 1, match) : found;
    }

    private void RemoveAt(int i)
    {
        HeapNode last = mHeaps[mSize];
        mHeaps[mSize] = mPlaceHolder;
        mSize--;
        if (i > mSize)
            return;
        mHeaps[i] = last;
        if (i > 1 && IsHigher(last.Priority, mHeaps[i / 2].Priority))
            SiftUp(i, last);
        else
            Heapify(i);
    }

    private void SiftUp(int i, in HeapNode node)
    {
        for (; i > 1 && IsHigher(node.Priority, mHeaps[i / 2].Priority); i /= 2)
            mHeaps[i] = mHeaps[i / 2];
        mHeaps[i] = node;
    }

    private void Heapify(int i)
    {
        while (true)
        {
            int best = i;
            for (int child = 2 * i; child <= Math.Min(2 * i + 1, mSize); child++)
                if (IsHigher(mHeaps[child].Priority, mHeaps[best].Priority))
                    best = child;
            if (best == i)
                return;
            (mHeaps[i], mHeaps[best]) = (mHeaps[best], mHeaps[i]);
            i = best;
        }
    }

    private void RaiseIfChanged(V? oldHead)
    {
        if (!EqualityComparer<V>.Default.Equals(oldHead, Head))
            RaiseHeadChangedEvent(oldHead, Head);
    }

    private void RaiseHeadChangedEvent(V? oldHead, V? newHead)
    {
        if (firstElementChanged is { } changed && !ReferenceEquals(oldHead, newHead))
            changed(this, new KeyPriorityQueueChangedEA<V>(oldHead, newHead));
    }
}
