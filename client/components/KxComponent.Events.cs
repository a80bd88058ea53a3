/*
 * Passes each registration, removal and event of a component on to the listener in mListener,
 * overload by overload. Calls made before AddEventListener are lost, not queued, so the listener
 * must be set before Create, where components such as BodyComponent register their handlers.
 * KxListener overrides AddEvent and RemoveEvent to reach its own table, while SendEvent can't be
 * overridden.
 */
namespace Kestrun.Com;

/// <content>Events, which go through the owner's listener. Without a listener, these methods do nothing.</content>
public abstract partial class KxComponent
{
    /// <summary>
    /// The delegate type selects the overload and so decides which events arrive: this handler gets
    /// those sent with a single string.
    /// </summary>
    public virtual void AddEvent(ComEvent eventId, OneBoolDelegate<string> handler) =>
        mListener?.AddEvent(eventId, handler);
    public virtual void AddEvent(ComEvent eventId, OneDelegate<long> handler) => mListener?.AddEvent(eventId, handler);
    public virtual void AddEvent(ComEvent eventId, TwoDelegate<long, bool> handler) =>
        mListener?.AddEvent(eventId, handler);
    public virtual void AddEvent(ComEvent eventId, TwoDelegate<long, int> handler) =>
        mListener?.AddEvent(eventId, handler);
    public virtual void AddEvent(ComEvent eventId, ThreeDelegate<int, long, int> handler) =>
        mListener?.AddEvent(eventId, handler);
    public virtual void AddEvent(ComEvent eventId, FourDelegate<long, long, int, int> handler) =>
        mListener?.AddEvent(eventId, handler);
    public virtual void AddEvent(ComEvent eventId, ParamsDelegate handler) => mListener?.AddEvent(eventId, handler);

    /// <summary>
    /// Removal goes to the listener that is set now. If it had been replaced since AddEvent, the
    /// handler would stay registered at the old one.
    /// </summary>
    public virtual void RemoveEvent(ComEvent eventId, OneBoolDelegate<string> handler) =>
        mListener?.RemoveEvent(eventId, handler);
    public virtual void RemoveEvent(ComEvent eventId, OneDelegate<long> handler) =>
        mListener?.RemoveEvent(eventId, handler);
    public virtual void RemoveEvent(ComEvent eventId, TwoDelegate<long, bool> handler) =>
        mListener?.RemoveEvent(eventId, handler);
    public virtual void RemoveEvent(ComEvent eventId, TwoDelegate<long, int> handler) =>
        mListener?.RemoveEvent(eventId, handler);
    public virtual void RemoveEvent(ComEvent eventId, ThreeDelegate<int, long, int> handler) =>
        mListener?.RemoveEvent(eventId, handler);
    public virtual void RemoveEvent(ComEvent eventId, FourDelegate<long, long, int, int> handler) =>
        mListener?.RemoveEvent(eventId, handler);
    public virtual void RemoveEvent(ComEvent eventId, ParamsDelegate handler) =>
        mListener?.RemoveEvent(eventId, handler);

    public void SendEvent(ComEvent eventId, string a1) => mListener?.Post(eventId, a1);
    public void SendEvent(ComEvent eventId, long a1) => mListener?.Post(eventId, a1);
    /// <summary>
    /// The type of a2 matters: with 1, ATTACK_CD_EVENT reaches the handlers for (long, int), but
    /// with true the call would bind to the overload below and miss them.
    /// </summary>
    public void SendEvent(ComEvent eventId, long a1, int a2) => mListener?.Post(eventId, a1, a2);
    public void SendEvent(ComEvent eventId, long a1, bool a2) => mListener?.Post(eventId, a1, a2);
    public void SendEvent(ComEvent eventId, int a1, long a2, int a3) => mListener?.Post(eventId, a1, a2, a3);
    public void SendEvent(ComEvent eventId, long a1, long a2, int a3, int a4) =>
        mListener?.Post(eventId, a1, a2, a3, a4);
    /// <summary>
    /// Handlers read the array by position. OnModelRemoved uses args[0], so MODEL_REMOVE_EVENT
    /// needs at least one element.
    /// </summary>
    public void SendEvent(ComEvent eventId, object?[] args) => mListener?.Post(eventId, args);
}
