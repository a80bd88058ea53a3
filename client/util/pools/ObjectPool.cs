namespace Kestrun;

/// <summary>
/// Keeps used objects for the next use. It never lets an object go, so it grows to the largest number
/// that were ever out at the same time. Main thread only.
/// </summary>
/// <param name="actionOnGet">Called with every object handed out.</param>
/// <param name="actionOnRelease">Called with every object that comes back.</param>
public sealed class ObjectPool<T>(Action<T>? actionOnGet = null, Action<T>? actionOnRelease = null)
    where T : class, new()
{
    private readonly Stack<T> mStack = new();

    /// <summary>The number of objects that this pool has created.</summary>
    public int countAll { get; private set; }

    public int countInactive => mStack.Count;

    [Given] public int countActive => countAll - countInactive;

    public T Get()
    {
        if (!mStack.TryPop(out T? element))
        {
            element = new T();
            countAll++;
        }
        actionOnGet?.Invoke(element);
        return element;
    }

    public void Release(T element)
    {
        // Kept twice, it would later be handed to two owners at once. Looking further down than the top of the stack
        // would cost too much here.
        if (mStack.TryPeek(out T? top) && ReferenceEquals(top, element))
        {
            LogHelper.Error("Internal error. Trying to destroy object that is already released to pool.");
            return;
        }
        actionOnRelease?.Invoke(element);
        mStack.Push(element);
    }
}
