using Engine;

namespace Kestrun.Game;

/// <summary>
/// Calls handlers after a delay, once or repeatedly. If the game stalls, the calls that a repeated timer has missed are
/// made afterwards. If a handler throws an exception, the remaining timers are called in the next tick.
/// </summary>
public sealed class TimerManager : KxSingleton<TimerManager>
{
    /// <summary>The delay in seconds before the first tick.</summary>
    private const float FIRST_TICK_DELAY = 1;
    private const float TICK_INTERVAL = 0.01f;

    private readonly KeyPriorityQueue<uint, KxTimerData, ulong> mKPQueue = new();
    private uint mNextTimerId;
    /// <summary>The milliseconds since the first tick.</summary>
    private ulong mTick;
    /// <summary>The time of the first tick, or -1 before it.</summary>
    private double mFirstTickTime = -1;

    public override void Init() => CallRepeatedly(FIRST_TICK_DELAY, TICK_INTERVAL, Tick);

    /// <summary>
    /// Starts a timer. With a delay of 0, the handler is called immediately, and once more in the next tick.
    /// </summary>
    /// <param name="start">The time in milliseconds until the first call.</param>
    /// <param name="interval">The time in milliseconds between further calls, or 0 for a single call.</param>
    /// <returns>The ID with which the timer can be cancelled.</returns>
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

    /// <summary>Starts a timer that was prepared by <see cref="GenTimerData"/>.</summary>
    public uint AddTimer(KxTimerData timerData)
    {
        mKPQueue.Enqueue(timerData.timerId, timerData, timerData.nextTick);
        return timerData.timerId;
    }

    /// <summary>Sets the ID, the interval and the first call of a timer.</summary>
    public T GenTimerData<T>(T timerData, uint start, int interval) where T : KxTimerData
    {
        timerData.interval = interval;
        timerData.timerId = ++mNextTimerId;
        // The additional millisecond prevents that a timer which a handler starts is called in the same tick.
        timerData.nextTick = mTick + start + 1;
        return timerData;
    }

    /// <summary>Cancels a timer. Its own handler can do this too. An ID that isn't in use is ignored.</summary>
    public void RemoveTimer(uint timerId) => mKPQueue.Remove(timerId);

    /// <summary>Removes all timers and resets the clock.</summary>
    [Given]
    public void Reset()
    {
        mFirstTickTime = -1;
        mTick = 0;
        mNextTimerId = 0;
        mKPQueue.Clear();
    }

    private uint Add(KxTimerData timer, uint start, int interval) => AddTimer(GenTimerData(timer, start, interval));

    private void Tick()
    {
        if (mFirstTickTime < 0)
            mFirstTickTime = Time.RealNow;
        // RealNow is the sum of many small steps and can be slightly too low. The 0.01 prevents it from being rounded
        // down to the last millisecond.
        mTick = (ulong)((Time.RealNow - mFirstTickTime) * 1000 + 0.01);

        while (mKPQueue.Peek() is { } timer && timer.nextTick <= mTick)
        {
            mKPQueue.Dequeue();
            // Add a repeated timer again before its action is called, because the action may remove it.
            if (timer.interval > 0)
            {
                timer.nextTick += (uint)timer.interval;
                mKPQueue.Enqueue(timer.timerId, timer, timer.nextTick);
            }
            timer.DoAction();
        }
    }
}
