namespace Kestrun;

/// <summary>The operations of a <see cref="HandlerTable{T}"/> that don't depend on the type of its handlers.</summary>
internal interface IHandlerTable
{
    int Count { get; }

    /// <summary>Removes a handler. Does nothing if the table holds handlers of another type.</summary>
    void Remove(int eventId, Delegate handler);
    void Clear();
}

/// <summary>
/// The handlers of one delegate type, by event ID. The list of an event's handlers is never changed, only replaced, so
/// that handlers can be added and removed while the event runs.
/// </summary>
internal sealed class HandlerTable<T> : IHandlerTable where T : Delegate
{
    private readonly Dictionary<int, T?> mHandlers = [];

    public int Count => mHandlers.Values.Sum(handlers => handlers?.GetInvocationList().Length ?? 0);

    public void Reg(int eventId, T handler)
    {
        T? existing = Find(eventId);
        if (existing is not null && Array.IndexOf(existing.GetInvocationList(), handler) >= 0)
        {
            LogHelper.Warning($"reapeat reg event:{eventId}");
            return;
        }
        mHandlers[eventId] = (T)Delegate.Combine(existing, handler);
    }

    public void Unreg(int eventId, T handler)
    {
        if (Find(eventId) is { } existing)
            mHandlers[eventId] = (T?)Delegate.Remove(existing, handler);
    }

    public void Remove(int eventId, Delegate handler)
    {
        if (handler is T typedHandler)
            Unreg(eventId, typedHandler);
    }

    public T? Find(int eventId) => mHandlers.GetValueOrDefault(eventId);
    public void Clear() => mHandlers.Clear();
}
