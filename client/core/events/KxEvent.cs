/*
 * Stores handlers by event number and calls them with typed arguments. Each supported delegate
 * type has its own HandlerTable, and the overloads of Reg, Unreg and Exec pick the table from the
 * static types of their arguments. An event number may thus have handlers in several tables, but
 * one Exec runs only those in one of them. Exec fetches the event's combined delegate and invokes
 * it, while the tables replace that delegate and don't change it. Remove, Clear and HandlerCount
 * go through Tables to cover all types.
 */
namespace Kestrun;

/// <summary>
/// A table of event handlers. An event calls its handlers immediately, in the order in which they were registered. If a
/// handler throws an exception, the handlers after it aren't called.
/// </summary>
public sealed class KxEvent(string name)
{
    /// <summary>The handlers of events with a text. They return a bool, which is ignored.</summary>
    private readonly HandlerTable<OneBoolDelegate<string>> mOneBoolDelegates = new();
    private readonly HandlerTable<OneDelegate<long>> mLongDelegates = new();
    private readonly HandlerTable<TwoDelegate<long, bool>> mLongBoolDelegates = new();
    private readonly HandlerTable<TwoDelegate<long, int>> mLongIntDelegates = new();
    private readonly HandlerTable<TwoDelegate<long, string>> mLongStringDelegates = new();
    private readonly HandlerTable<TwoDelegate<int, int>> mIntIntDelegates = new();
    private readonly HandlerTable<ThreeDelegate<int, long, int>> mIntLongIntDelegates = new();
    private readonly HandlerTable<ThreeDelegate<float, float, float>> mFloatFloatFloatDelegates = new();
    private readonly HandlerTable<FourDelegate<long, long, int, int>> mLongLongIntIntDelegates = new();
    /// <summary>
    /// Separate from the table for four values: handlers with four arguments don't run for an event
    /// that is sent with five, and one that is sent as an array reaches neither.
    /// </summary>
    private readonly HandlerTable<FiveDelegate<long, long, int, int, bool>> mLongLongIntIntBoolDelegates = new();
    private readonly HandlerTable<ParamsDelegate> mParamsDelegates = new();

    public string name { get; } = name;

    /// <summary>The current number of handlers, for measurements.</summary>
    public int HandlerCount => Tables.Sum(table => table.Count);

    // If the same method of the same object is registered twice, the second call only logs a warning.

    public void Reg(int eventId, OneBoolDelegate<string> handler) => mOneBoolDelegates.Reg(eventId, handler);
    /// <summary>
    /// Registrations aren't counted: after two calls with the same handler, a single Unreg removes
    /// it.
    /// </summary>
    public void Reg(int eventId, OneDelegate<long> handler) => mLongDelegates.Reg(eventId, handler);
    public void Reg(int eventId, TwoDelegate<long, bool> handler) => mLongBoolDelegates.Reg(eventId, handler);
    public void Reg(int eventId, TwoDelegate<long, int> handler) => mLongIntDelegates.Reg(eventId, handler);
    public void Reg(int eventId, TwoDelegate<long, string> handler) => mLongStringDelegates.Reg(eventId, handler);
    public void Reg(int eventId, TwoDelegate<int, int> handler) => mIntIntDelegates.Reg(eventId, handler);
    public void Reg(int eventId, ThreeDelegate<int, long, int> handler) => mIntLongIntDelegates.Reg(eventId, handler);
    public void Reg(int eventId, ThreeDelegate<float, float, float> handler) =>
        mFloatFloatFloatDelegates.Reg(eventId, handler);
    public void Reg(int eventId, FourDelegate<long, long, int, int> handler) =>
        mLongLongIntIntDelegates.Reg(eventId, handler);
    public void Reg(int eventId, FiveDelegate<long, long, int, int, bool> handler) =>
        mLongLongIntIntBoolDelegates.Reg(eventId, handler);
    public void Reg(int eventId, ParamsDelegate handler) => mParamsDelegates.Reg(eventId, handler);

    public void Unreg(int eventId, OneBoolDelegate<string> handler) => mOneBoolDelegates.Unreg(eventId, handler);
    /// <summary>
    /// Handlers are compared by target object and method, so a lambda must be kept in a variable to
    /// be removed later. When the last handler goes, the event's entry stays with the value null,
    /// which Exec skips.
    /// </summary>
    public void Unreg(int eventId, OneDelegate<long> handler) => mLongDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, TwoDelegate<long, bool> handler) => mLongBoolDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, TwoDelegate<long, int> handler) => mLongIntDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, TwoDelegate<long, string> handler) => mLongStringDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, TwoDelegate<int, int> handler) => mIntIntDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, ThreeDelegate<int, long, int> handler) =>
        mIntLongIntDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, ThreeDelegate<float, float, float> handler) =>
        mFloatFloatFloatDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, FourDelegate<long, long, int, int> handler) =>
        mLongLongIntIntDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, FiveDelegate<long, long, int, int, bool> handler) =>
        mLongLongIntIntBoolDelegates.Unreg(eventId, handler);
    public void Unreg(int eventId, ParamsDelegate handler) => mParamsDelegates.Unreg(eventId, handler);

    // If handlers are added or removed while an event runs, the change takes effect at the next event.

    public void Exec(int eventId, string a1) => mOneBoolDelegates.Find(eventId)?.Invoke(a1);
    /// <summary>
    /// Without handlers, Find returns null and nothing happens. Otherwise the list is fixed at this
    /// moment: if A, B and C are registered and A removes C, C still runs this time, so a handler
    /// can be called after its removal. An event sent from within a handler already uses the new
    /// list.
    /// </summary>
    public void Exec(int eventId, long a1) => mLongDelegates.Find(eventId)?.Invoke(a1);
    public void Exec(int eventId, long a1, bool a2) => mLongBoolDelegates.Find(eventId)?.Invoke(a1, a2);
    public void Exec(int eventId, long a1, int a2) => mLongIntDelegates.Find(eventId)?.Invoke(a1, a2);
    public void Exec(int eventId, long a1, string a2) => mLongStringDelegates.Find(eventId)?.Invoke(a1, a2);
    public void Exec(int eventId, int a1, int a2) => mIntIntDelegates.Find(eventId)?.Invoke(a1, a2);
    public void Exec(int eventId, int a1, long a2, int a3) => mIntLongIntDelegates.Find(eventId)?.Invoke(a1, a2, a3);
    public void Exec(int eventId, float a1, float a2, float a3) =>
        mFloatFloatFloatDelegates.Find(eventId)?.Invoke(a1, a2, a3);
    public void Exec(int eventId, long a1, long a2, int a3, int a4) =>
        mLongLongIntIntDelegates.Find(eventId)?.Invoke(a1, a2, a3, a4);
    public void Exec(int eventId, long a1, long a2, int a3, int a4, bool a5) =>
        mLongLongIntIntBoolDelegates.Find(eventId)?.Invoke(a1, a2, a3, a4, a5);
    public void Exec(int eventId, object?[] args) => mParamsDelegates.Find(eventId)?.Invoke(args);

    /// <summary>Removes a handler of any type.</summary>
    internal void Remove(int eventId, Delegate handler)
    {
        // Listeners.RemoveAll knows its handlers only as Delegate, which fits no overload of
        // Unreg. So every table is asked, and only one whose type matches the handler acts.
        foreach (IHandlerTable table in Tables)
            table.Remove(eventId, handler);
    }

    /// <summary>Removes all handlers.</summary>
    public void Clear()
    {
        // An Exec that is already running still finishes its list, as it holds the old delegate. A
        // later Listeners.RemoveAll finds nothing to remove here and has no effect.
        foreach (IHandlerTable table in Tables)
            table.Clear();
    }

    /// <summary>
    /// Builds a new array at each read. The field of a new delegate type must be listed here too:
    /// otherwise Reg and Exec would work, but Remove and Clear would leave its handlers behind and
    /// HandlerCount would miss them.
    /// </summary>
    private IHandlerTable[] Tables =>
    [
        mOneBoolDelegates,
        mLongDelegates,
        mLongBoolDelegates,
        mLongIntDelegates,
        mLongStringDelegates,
        mIntIntDelegates,
        mIntLongIntDelegates,
        mFloatFloatFloatDelegates,
        mLongLongIntIntDelegates,
        mLongLongIntIntBoolDelegates,
        mParamsDelegates,
    ];
}
