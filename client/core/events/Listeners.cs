using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// The event handlers of one object. They can be removed together when the object ends. The base classes of managers,
/// scripts and entities have such a list.
/// </summary>
/// <param name="channel">
/// Returns the table of event handlers to which the events of <typeparamref name="TEvent"/> belong. It is called
/// whenever a handler is added.
/// </param>
public sealed class Listeners<TEvent>(Func<KxEvent> channel) where TEvent : struct, Enum
{
    private readonly List<(KxEvent Channel, int Id, Delegate Handler)> mHandlers = [];

    public void Listen(TEvent id, OneBoolDelegate<string> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, OneDelegate<long> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, TwoDelegate<long, bool> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, TwoDelegate<long, int> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, TwoDelegate<long, string> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, TwoDelegate<int, int> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, ThreeDelegate<int, long, int> handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, ThreeDelegate<float, float, float> handler) =>
        RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, FourDelegate<long, long, int, int> handler) =>
        RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, FiveDelegate<long, long, int, int, bool> handler) =>
        RememberHandler(id, handler).Reg(ToNumber(id), handler);
    public void Listen(TEvent id, ParamsDelegate handler) => RememberHandler(id, handler).Reg(ToNumber(id), handler);

    /// <summary>Removes all handlers. New ones can be added afterwards.</summary>
    public void RemoveAll()
    {
        foreach ((KxEvent events, int id, Delegate handler) in mHandlers)
            events.Remove(id, handler);
        mHandlers.Clear();
    }

    /// <summary>
    /// Stores a handler, so that <see cref="RemoveAll"/> can remove it. Returns the table to which the caller must add
    /// the handler.
    /// </summary>
    private KxEvent RememberHandler(TEvent id, Delegate handler)
    {
        KxEvent events = channel();
        mHandlers.Add((events, ToNumber(id), handler));
        return events;
    }

    private static int ToNumber(TEvent id) => Unsafe.BitCast<TEvent, int>(id);
}
