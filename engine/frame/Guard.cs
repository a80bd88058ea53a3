namespace Engine;

/// <summary>Calls code that may throw: a failure is logged with its stack, and everything else goes on.</summary>
internal static class Guard
{
    public static void Run(Action? call)
    {
        if (call is null) return;
        try { call(); }
        catch (Exception e) { Log.Exception(e); }
    }

    /// <summary>Each listener of an event for itself.</summary>
    public static void Run<T>(Action<T>? listeners, T value)
    {
        foreach (Action<T> listener in Delegate.EnumerateInvocationList(listeners))
        {
            try { listener(value); }
            catch (Exception e) { Log.Exception(e); }
        }
    }
}
