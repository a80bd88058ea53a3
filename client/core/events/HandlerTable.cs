namespace Kestrun;

/// <summary>What can be done without knowing the shape of the handlers.</summary>
internal interface IHandlerTable
{
    int Count { get; }

    /// <summary>Does nothing about a handler of another shape.</summary>
    void Remove(int eventId, Delegate handler);
    void Clear();
}

/// <summary>The handlers of one shape, by event id. A list of handlers never changes: it is replaced.</summary>
internal sealed class HandlerTable<T> : IHandlerTable where T : Delegate
{
    private readonly Dictionary<int, T?> mHandlers = [];

    public int Count => mHandlers.Values.Sum(handlers => handlers?.GetInvocationList().Length ?? 0);

    public void Reg(int eventId, T handler)
    {
        T? before = Find(eventId);
        if (before is not null && Array.IndexOf(before.GetInvocationList(), handler) >= 0)
        {
            LogHelper.Warning($"reapeat reg event:{eventId}");
            return;
        }
        mHandlers[eventId] = (T)Delegate.Combine(before, handler);
    }

    public void Unreg(int eventId, T handler)
    {
        if (Find(eventId) is { } before)
            mHandlers[eventId] = (T?)Delegate.Remove(before, handler);
    }

    public void Remove(int eventId, Delegate handler)
    {
        if (handler is T mine)
            Unreg(eventId, mine);
    }

    public T? Find(int eventId) => mHandlers.GetValueOrDefault(eventId);
    public void Clear() => mHandlers.Clear();
}
