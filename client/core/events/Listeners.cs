using System.Runtime.CompilerServices;

namespace Kestrun;

/// <summary>
/// What an object hears of, so that all of it ends with the object. The bases of managers, nodes and scripts have one.
/// </summary>
/// <param name="channel">Whose events <typeparamref name="TEvent"/> numbers; asked when somebody listens.</param>
public sealed class Listeners<TEvent>(Func<KxEvent> channel) where TEvent : struct, Enum
{
    private readonly List<(KxEvent Channel, int Id, Delegate Handler)> mHandlers = [];

    public void Listen(TEvent id, OneBoolDelegate<string> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, OneDelegate<long> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, TwoDelegate<long, bool> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, TwoDelegate<long, int> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, TwoDelegate<long, string> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, TwoDelegate<int, int> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, ThreeDelegate<int, long, int> handler) => Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, ThreeDelegate<float, float, float> handler) =>
        Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, FourDelegate<long, long, int, int> handler) =>
        Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, FiveDelegate<long, long, int, int, bool> handler) =>
        Add(id, handler).Reg(Number(id), handler);
    public void Listen(TEvent id, ParamsDelegate handler) => Add(id, handler).Reg(Number(id), handler);

    /// <summary>From now on it hears nothing more, until it listens anew.</summary>
    public void End()
    {
        foreach ((KxEvent events, int id, Delegate handler) in mHandlers)
            events.Remove(id, handler);
        mHandlers.Clear();
    }

    private KxEvent Add(TEvent id, Delegate handler)
    {
        KxEvent events = channel();
        mHandlers.Add((events, Number(id), handler));
        return events;
    }

    private static int Number(TEvent id) => Unsafe.BitCast<TEvent, int>(id);
}
