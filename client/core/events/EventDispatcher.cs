/*
 * Passes client-wide events to handlers in C# and then to the scripts. Register and UnRegister
 * turn the event type into its number and hand the delegate to mEvent, which keeps a separate
 * table for each delegate type. Execute runs the handlers that fit its argument types and then, if
 * a script manager exists, passes the values to it. An exception from a handler therefore also
 * keeps the event from the scripts. The lists from CreateListeners register in the same mEvent.
 */
namespace Kestrun;

/// <summary>
/// The events of the whole client. An event calls the client's own handlers first, and then those of the scripts.
/// </summary>
public sealed class EventDispatcher : KxSingleton<EventDispatcher>
{
    /// <summary>
    /// The table with all handlers. Use it directly for types of handlers that <c>Register</c> doesn't take.
    /// </summary>
    public readonly KxEvent mEvent = new("global");

    public void Register(KxEventType id, OneDelegate<long> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, TwoDelegate<long, bool> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, TwoDelegate<long, int> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, TwoDelegate<long, string> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, ThreeDelegate<int, long, int> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, ThreeDelegate<float, float, float> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, FourDelegate<long, long, int, int> handler) => mEvent.Reg((int)id, handler);
    public void Register(KxEventType id, ParamsDelegate handler) => mEvent.Reg((int)id, handler);

    /// <summary>
    /// Must get the delegate type that was used in Register, since only the table of that type is
    /// searched. An unknown handler is ignored.
    /// </summary>
    [Given] public void UnRegister(KxEventType id, OneDelegate<long> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void UnRegister(KxEventType id, TwoDelegate<long, bool> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void UnRegister(KxEventType id, TwoDelegate<long, int> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void UnRegister(KxEventType id, TwoDelegate<long, string> handler) => mEvent.Unreg((int)id, handler);
    [Given]
    public void UnRegister(KxEventType id, ThreeDelegate<int, long, int> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void UnRegister(KxEventType id, ThreeDelegate<float, float, float> handler) =>
        mEvent.Unreg((int)id, handler);
    [Given] public void UnRegister(KxEventType id, FourDelegate<long, long, int, int> handler) =>
        mEvent.Unreg((int)id, handler);
    [Given] public void UnRegister(KxEventType id, ParamsDelegate handler) => mEvent.Unreg((int)id, handler);

    public void Execute(KxEventType id, long a1)
    {
        mEvent.Exec((int)id, a1);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, a1);
    }

    public void Execute(KxEventType id, long a1, int a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, a1, a2);
    }

    public void Execute(KxEventType id, long a1, bool a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, a1, a2);
    }

    public void Execute(KxEventType id, long a1, string a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, [a1, a2]);
    }

    public void Execute(KxEventType id, int a1, long a2, int a3)
    {
        mEvent.Exec((int)id, a1, a2, a3);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, (long)a1, a2, a3);
    }

    /// <summary>
    /// Two int arguments select this method and not the one that begins with a long: Execute(id, 5,
    /// 7) runs the handlers for (int, int), but Execute(id, 5L, 7) those for (long, int). Register
    /// doesn't take handlers for (int, int), so they are added through mEvent.
    /// </summary>
    public void Execute(KxEventType id, int a1, int a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, (long)a1, a2);
    }

    public void Execute(KxEventType id, float a1, float a2, float a3)
    {
        mEvent.Exec((int)id, a1, a2, a3);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, [a1, a2, a3]);
    }

    public void Execute(KxEventType id, long a1, long a2, int a3, int a4)
    {
        mEvent.Exec((int)id, a1, a2, a3, a4);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, a1, a2, a3, a4);
    }

    public void Execute(KxEventType id, string a1, long a2)
    {
        // There is no table for (string, long), so the values go as an array to the ParamsDelegate
        // handlers. The number is boxed as a long at index 1, and unboxing it directly as an int
        // throws an exception.
        mEvent.Exec((int)id, [a1, a2]);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, [a1, a2]);
    }

    public void Execute(KxEventType id, object?[] args)
    {
        // Handlers and scripts get the same array, so an element that a handler overwrites is also
        // changed for those after it.
        mEvent.Exec((int)id, args);
        if (HasScripts)
            GlobalContext.luaManager.DoEvent(id, args);
    }

    /// <summary>
    /// Creates a list of handlers for an object that listens to the client's events until the object ends.
    /// </summary>
    public static Listeners<KxEventType> CreateListeners() => new(() => GlobalContext.eventDispatcher.mEvent);

    /// <summary>
    /// Read after the client's handlers have run, so a handler that sets or clears the manager
    /// affects the same event.
    /// </summary>
    private static bool HasScripts => GlobalContext.luaManager != null;
}
