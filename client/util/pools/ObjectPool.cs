namespace Kestrun;

/// <summary>
/// Keeps unused objects until they are needed again. The pool never removes an object, so its size is the largest
/// number of objects that were in use at the same time. It can only be used on the main thread.
/// </summary>
/// <param name="actionOnGet">Called with each object that the pool returns to a caller.</param>
/// <param name="actionOnRelease">Called with each object that goes back to the pool.</param>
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
        // If an object were in the pool twice, two callers would later get it at the same time. Only the top of the
        // stack is checked, because a full search would be too slow here.
        if (mStack.TryPeek(out T? top) && ReferenceEquals(top, element))
        {
            LogHelper.Error("Internal error. Trying to destroy object that is already released to pool.");
            return;
        }
        actionOnRelease?.Invoke(element);
        mStack.Push(element);
    }
}
