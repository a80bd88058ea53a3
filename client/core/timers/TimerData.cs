/*
 * Stores a handler together with its arguments, so that TimerManager.Tick can call handlers of
 * different signatures through DoAction alone.
 */
namespace Kestrun;

// There is one timer class for each number of parameters that a handler can have.

public sealed class TimerData : KxTimerData
{
    private Action? mAction;

    public override Delegate? action { get => mAction; set => mAction = value as Action; }
    /// <summary>
    /// After a failed cast this does nothing, but a repeated timer still stays in the queue until
    /// it is removed.
    /// </summary>
    public override void DoAction() => mAction?.Invoke();
}

public sealed class TimerData<T> : KxTimerData
{
    private Action<T>? mAction;

    /// <summary>
    /// Read again at each call, so a repeated timer passes the current value.
    /// </summary>
    public required T arg1 { get; set; }
    public override Delegate? action { get => mAction; set => mAction = value as Action<T>; }
    public override void DoAction() => mAction?.Invoke(arg1);
}

public sealed class TimerData<T, U> : KxTimerData
{
    private Action<T, U>? mAction;

    public required T arg1 { get; set; }
    public required U arg2 { get; set; }
    public override Delegate? action { get => mAction; set => mAction = value as Action<T, U>; }
    public override void DoAction() => mAction?.Invoke(arg1, arg2);
}

public sealed class TimerData<T, U, V> : KxTimerData
{
    private Action<T, U, V>? mAction;

    public required T arg1 { get; set; }
    public required U arg2 { get; set; }
    public required V arg3 { get; set; }
    /// <summary>
    /// An Action of three objects passes this cast if T, U and V are reference types, but becomes
    /// null if one is int.
    /// </summary>
    public override Delegate? action { get => mAction; set => mAction = value as Action<T, U, V>; }
    public override void DoAction() => mAction?.Invoke(arg1, arg2, arg3);
}
