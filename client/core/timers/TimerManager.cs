using Engine;

namespace Kestrun.Game;

/// <summary>
/// Calls handlers back after a delay, once or again and again. After a long stall a repeated call is made up for, once
/// for each time that it was due. A handler that throws ends the tick; the others follow in the next one.
/// </summary>
public sealed class TimerManager : KxSingleton<TimerManager>
{
    /// <summary>Seconds before the clock begins to run.</summary>
    private const float FIRST_TICK = 1;
    private const float TICK = 0.01f;

    private readonly KeyPriorityQueue<uint, KxTimerData, ulong> mKPQueue = new();
    private uint mNextTimerId;
    /// <summary>Milliseconds since the first tick.</summary>
    private ulong mTick;
    /// <summary>When the clock stood at 0; below 0 until it runs.</summary>
    private double mStart = -1;

    public override void Init() => Every(FIRST_TICK, TICK, Tick);

    /// <summary>Starts a timer. A delay of 0 calls at once, before this returns, and again in the next tick.</summary>
    /// <param name="start">Milliseconds until the first call.</param>
    /// <param name="interval">Milliseconds between further calls; 0 for a single one.</param>
    /// <returns>The id to cancel it by.</returns>
    public uint AddTimer(uint start, int interval, Action handler)
    {
        if (start == 0)
            handler();
        return Add(new TimerData { action = handler }, start, interval);
    }

    public uint AddTimer<T>(uint start, int interval, Action<T> handler, T arg1)
    {
        if (start == 0)
            handler(arg1);
        return Add(new TimerData<T> { action = handler, arg1 = arg1 }, start, interval);
    }

    public uint AddTimer<T, U>(uint start, int interval, Action<T, U> handler, T arg1, U arg2)
    {
        if (start == 0)
            handler(arg1, arg2);
        return Add(new TimerData<T, U> { action = handler, arg1 = arg1, arg2 = arg2 }, start, interval);
    }

    public uint AddTimer<T, U, V>(uint start, int interval, Action<T, U, V> handler, T arg1, U arg2, V arg3)
    {
        if (start == 0)
            handler(arg1, arg2, arg3);
        return Add(new TimerData<T, U, V> { action = handler, arg1 = arg1, arg2 = arg2, arg3 = arg3 }, start, interval);
    }

    /// <summary>Starts a timer that <see cref="GenTimerData"/> has prepared.</summary>
    public uint AddTimer(KxTimerData timerData)
    {
        mKPQueue.Enqueue(timerData.timerId, timerData, timerData.nextTick);
        return timerData.timerId;
    }

    /// <summary>Gives a timer its id and its time.</summary>
    public T GenTimerData<T>(T timerData, uint start, int interval) where T : KxTimerData
    {
        timerData.interval = interval;
        timerData.timerId = ++mNextTimerId;
        timerData.nextTick = mTick + start + 1;
        return timerData;
    }

    /// <summary>Cancels a timer, also from within its own handler; an id that isn't waiting is ignored.</summary>
    public void RemoveTimer(uint timerId) => mKPQueue.Remove(timerId);

    /// <summary>Drops every timer and begins anew.</summary>
    [Given]
    public void Reset()
    {
        mStart = -1;
        mTick = 0;
        mNextTimerId = 0;
        mKPQueue.Clear();
    }

    private uint Add(KxTimerData timer, uint start, int interval) => AddTimer(GenTimerData(timer, start, interval));

    private void Tick()
    {
        if (mStart < 0)
            mStart = Time.RealNow;
        // Many small steps add up to a hair less than what they should.
        mTick = (ulong)((Time.RealNow - mStart) * 1000 + 0.01);

        while (mKPQueue.Peek() is { } due && due.nextTick <= mTick)
        {
            mKPQueue.Dequeue();
            if (due.interval > 0)
            {
                due.nextTick += (uint)due.interval;
                mKPQueue.Enqueue(due.timerId, due, due.nextTick);
            }
            due.DoAction();
        }
    }
}
