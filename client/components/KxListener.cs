/*
 * Keeps the handlers of one owner in a single KxEvent table, with the number of the ComEvent as
 * the key. The other components reach it through their mListener: their AddEvent and RemoveEvent
 * change the table, and their SendEvent ends in Post, which runs the matching handlers before it
 * returns. Destroy empties the table through UnInit, so handlers must be registered again when the
 * owner comes out of the pool.
 */
namespace Kestrun.Com;

/// <summary>
/// The events of one entity or effect. When this owner ends, all handlers are removed, even those that weren't
/// unregistered.
/// </summary>
public sealed class KxListener() : KxComponent(COM_LISTENER), IListener
{
    /// <summary>
    /// The same table serves the listener for its whole life. It is emptied, not replaced, so
    /// references to it stay valid.
    /// </summary>
    private readonly KxEvent mEvent = new("entity");

    /// <summary>
    /// Each call returns a new object, but they all work on the same table, so UnInit ends their
    /// subscriptions too.
    /// </summary>
    public Listeners<ComEvent> CreateListeners() => new(() => mEvent);

    /// <summary>
    /// Without these overrides, the base class would forward the call to mListener instead of this
    /// table.
    /// </summary>
    public override void AddEvent(ComEvent eventId, OneBoolDelegate<string> handler) =>
        mEvent.Reg((int)eventId, handler);
    public override void AddEvent(ComEvent eventId, OneDelegate<long> handler) => mEvent.Reg((int)eventId, handler);
    public override void AddEvent(ComEvent eventId, TwoDelegate<long, bool> handler) =>
        mEvent.Reg((int)eventId, handler);
    public override void AddEvent(ComEvent eventId, TwoDelegate<long, int> handler) =>
        mEvent.Reg((int)eventId, handler);
    public override void AddEvent(ComEvent eventId, ThreeDelegate<int, long, int> handler) =>
        mEvent.Reg((int)eventId, handler);
    public override void AddEvent(ComEvent eventId, FourDelegate<long, long, int, int> handler) =>
        mEvent.Reg((int)eventId, handler);
    public override void AddEvent(ComEvent eventId, ParamsDelegate handler) => mEvent.Reg((int)eventId, handler);

    public override void RemoveEvent(ComEvent eventId, OneBoolDelegate<string> handler) =>
        mEvent.Unreg((int)eventId, handler);
    public override void RemoveEvent(ComEvent eventId, OneDelegate<long> handler) =>
        mEvent.Unreg((int)eventId, handler);
    public override void RemoveEvent(ComEvent eventId, TwoDelegate<long, bool> handler) =>
        mEvent.Unreg((int)eventId, handler);
    public override void RemoveEvent(ComEvent eventId, TwoDelegate<long, int> handler) =>
        mEvent.Unreg((int)eventId, handler);
    public override void RemoveEvent(ComEvent eventId, ThreeDelegate<int, long, int> handler) =>
        mEvent.Unreg((int)eventId, handler);
    public override void RemoveEvent(ComEvent eventId, FourDelegate<long, long, int, int> handler) =>
        mEvent.Unreg((int)eventId, handler);
    public override void RemoveEvent(ComEvent eventId, ParamsDelegate handler) => mEvent.Unreg((int)eventId, handler);

    public void Post(ComEvent eventId, long a1) => mEvent.Exec((int)eventId, a1);
    public void Post(ComEvent eventId, long a1, int a2) => mEvent.Exec((int)eventId, a1, a2);
    public void Post(ComEvent eventId, long a1, bool a2) => mEvent.Exec((int)eventId, a1, a2);
    public void Post(ComEvent eventId, int a1, long a2, int a3) => mEvent.Exec((int)eventId, a1, a2, a3);
    public void Post(ComEvent eventId, long a1, long a2, int a3, int a4) =>
        mEvent.Exec((int)eventId, a1, a2, a3, a4);
    public void Post(ComEvent eventId, string a1) => mEvent.Exec((int)eventId, a1);
    /// <summary>
    /// Reaches the handlers registered as ParamsDelegate, whatever the array contains.
    /// </summary>
    public void Post(ComEvent eventId, object?[] args) => mEvent.Exec((int)eventId, args);

    /// <summary>
    /// Runs from the base class's Destroy. An event posted after this, such as MODEL_REMOVE_EVENT,
    /// finds no handlers, so it must be posted earlier if components are to react.
    /// </summary>
    protected override void UnInit() => mEvent.Clear();
}
