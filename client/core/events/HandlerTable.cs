namespace Kestrun;

/// <summary>The handlers of one shape, by event id. A list of handlers never changes: it is replaced.</summary>
internal sealed class HandlerTable<T> where T : Delegate
{
    private readonly Dictionary<int, T?> mHandlers = [];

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

    public T? Find(int eventId) => mHandlers.GetValueOrDefault(eventId);
    public void Clear() => mHandlers.Clear();
}
