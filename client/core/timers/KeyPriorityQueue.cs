namespace Kestrun;

/// <summary>
/// A priority queue, stored as a binary heap. Entries can also be removed by their key. Entries with the same priority
/// aren't always returned in the order in which they were added. Callers rely on the exact order, so it must not
/// change.
/// </summary>
public class KeyPriorityQueue<K, V, P>
{
    private readonly record struct HeapNode(K Key, V Value, P Priority);

    /// <summary>The empty entry that fills index 0 of the heap, and all indexes behind the last entry.</summary>
    private static readonly HeapNode mPlaceHolder = default;

    private readonly List<HeapNode> mHeaps = [mPlaceHolder];
    private readonly Comparer<P> mPriorityComparer = Comparer<P>.Default;
    private int mSize;

    /// <summary>
    /// Raised when another value becomes the first one. After <see cref="Dequeue"/>, the event doesn't contain the old
    /// value.
    /// </summary>
    public event EventHandler<KeyPriorityQueueChangedEA<V>>? firstElementChanged;

    public int Count => mSize;
    /// <summary>The keys, in the order in which the heap stores them. They aren't sorted.</summary>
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
        RaiseIfHeadChanged(oldHead);
    }

    /// <summary>Removes the first value and returns it. Returns the default value if the queue is empty.</summary>
    public V? Dequeue()
    {
        if (mSize == 0)
            return default;
        // The heap begins at the index 1.
        V result = mHeaps[1].Value;
        RemoveAt(1);
        // The caller gets the old value, so the event doesn't contain it.
        RaiseHeadChangedEvent(oldHead: default, Head);
        return result;
    }

    public V? Peek() => Head;

    /// <summary>
    /// Removes the first entry with this key and returns its value. Returns the default value if there is none.
    /// </summary>
    public V? Remove(K key)
    {
        for (int i = 1; i <= mSize; i++)
        {
            if (!EqualityComparer<K>.Default.Equals(mHeaps[i].Key, key))
                continue;
            V? oldHead = Head;
            V result = mHeaps[i].Value;
            RemoveAt(i);
            RaiseIfHeadChanged(oldHead);
            return result;
        }
        return default;
    }

    /// <summary>
    /// Returns any value that matches and whose priority isn't later than the given one. Returns the default value if
    /// there is none.
    /// </summary>
    [Given] public V? FindByPriority(P priority, Predicate<V> match) => Search(priority, 1, match);

    public void Clear()
    {
        mHeaps.Clear();
        mHeaps.Add(mPlaceHolder);
        mSize = 0;
    }

    /// <summary>True if the first priority comes before the second or is equal to it.</summary>
    protected virtual bool IsHigher(P p1, P p2) => mPriorityComparer.Compare(p1, p2) <= 0;

    private V? Search(P priority, int i, Predicate<V> match)
    {
        // If an entry is too late, all entries below it in the heap are too late as well.
        if (i > mSize || !IsHigher(mHeaps[i].Priority, priority))
            return default;
        V value = mHeaps[i].Value;
        if (value is not null && match(value))
            return value;

        // The entries below the index i begin at 2 * i and 2 * i + 1.
        V? found = Search(priority, 2 * i, match);
        bool isFound = !EqualityComparer<V>.Default.Equals(found, default);
        return isFound ? found : Search(priority, 2 * i + 1, match);
    }

    private void RemoveAt(int i)
    {
        // Move the last entry into the gap, and then up or down until the order is right.
        HeapNode last = mHeaps[mSize];
        mHeaps[mSize] = mPlaceHolder;
        mSize--;
        if (i > mSize)
            return;
        mHeaps[i] = last;
        if (i > 1 && IsHigher(last.Priority, mHeaps[i / 2].Priority))
            SiftUp(i, last);
        else
            SiftDown(i);
    }

    /// <summary>Puts an entry into the heap, at the index i or at one above it.</summary>
    private void SiftUp(int i, in HeapNode node)
    {
        while (i > 1 && IsHigher(node.Priority, mHeaps[i / 2].Priority))
        {
            mHeaps[i] = mHeaps[i / 2];
            i /= 2;
        }
        mHeaps[i] = node;
    }

    /// <summary>
    /// Moves the entry at the index i down as long as an entry directly below it comes before it or is equal to it.
    /// </summary>
    private void SiftDown(int i)
    {
        while (true)
        {
            int best = i;
            int lastChild = Math.Min(2 * i + 1, mSize);
            for (int child = 2 * i; child <= lastChild; child++)
            {
                if (IsHigher(mHeaps[child].Priority, mHeaps[best].Priority))
                    best = child;
            }

            if (best == i)
                return;
            (mHeaps[i], mHeaps[best]) = (mHeaps[best], mHeaps[i]);
            i = best;
        }
    }

    private void RaiseIfHeadChanged(V? oldHead)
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
