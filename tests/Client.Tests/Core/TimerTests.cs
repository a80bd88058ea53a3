using Kestrun.Game;

namespace Kestrun.Tests.Core;

public sealed class TimerTests : WorldTest
{
    private readonly List<string> mCalls = [];
    private readonly TimerManager mTimers = TimerManager.Instance;

    /// <summary>The timers begin to run one second after the start.</summary>
    public TimerTests() => Step(seconds: 1);

    [Fact]
    public void A_repeated_timer_makes_up_for_the_calls_that_it_has_missed()
    {
        uint onceId = mTimers.AddTimer(start: 200, interval: 0, () => mCalls.Add("once"));
        uint repeatedId = mTimers.AddTimer(start: 50, interval: 100, name => mCalls.Add(name), "repeated");
        Assert.Equal(1u, onceId);
        Assert.Equal(2u, repeatedId);

        // A timer is called one millisecond after its time.
        Step(seconds: 0.05f);
        Assert.Empty(mCalls);
        Step(seconds: 0.01f);
        Assert.Equal(["repeated"], mCalls);

        // At 560 ms, the repeated timer has been called at 50, 150, 250, 350, 450 and 550 ms.
        Step(seconds: 0.5f);
        Assert.Equal(6, mCalls.Count(call => call == "repeated"));
        Assert.Equal(1, mCalls.Count(call => call == "once"));

        // There are no calls after the six of the repeated timer and the one of the other timer.
        mTimers.RemoveTimer(repeatedId);
        Step(seconds: 5);
        Assert.Equal(6 + 1, mCalls.Count);
    }

    [Fact]
    public void A_timer_without_a_delay_is_called_at_once_and_in_the_next_tick()
    {
        // A start of 0 adds an immediate call. The normal call still follows, because timers are only checked in a tick.
        mTimers.AddTimer(start: 0, interval: 0, () => mCalls.Add("call"));
        Assert.Single(mCalls);

        Step();
        Assert.Equal(2, mCalls.Count);

        // An interval of 0 means that the normal call isn't repeated.
        Step(seconds: 5);
        Assert.Equal(2, mCalls.Count);
    }

    [Fact]
    public void A_timer_can_cancel_itself()
    {
        uint id = 0;
        id = mTimers.AddTimer(start: 1, interval: 1, () =>
        {
            mCalls.Add("call");
            mTimers.RemoveTimer(id);
        });

        Step(seconds: 1);
        Step();

        Assert.Equal(["call"], mCalls);
    }

    [Fact]
    public void If_a_timer_fails_the_timers_after_it_are_called_in_the_next_tick()
    {
        mTimers.AddTimer(start: 1, interval: 0, () => mCalls.Add("before"));
        mTimers.AddTimer(start: 10, interval: 0, () => throw new InvalidOperationException("a timer that fails on purpose"));
        mTimers.AddTimer(start: 20, interval: 0, () => mCalls.Add("after"));

        Step(seconds: 1);
        Assert.Equal(["before"], mCalls);

        Step();
        Assert.Equal(["before", "after"], mCalls);
        Assert.Contains("on purpose", Assert.Single(Errors));
    }

    [Fact]
    public void A_queue_stays_in_order_when_an_entry_in_its_middle_is_removed()
    {
        var queue = new KeyPriorityQueue<int, string, int>();
        int[] priorities = [1, 10, 2, 11, 12, 3, 4];
        foreach (int priority in priorities)
            queue.Enqueue(key: priority, value: $"{priority}", priority);
        Assert.Equal(priorities, queue.Keys);

        Assert.Equal("11", queue.Remove(11));

        List<string?> values = DequeueAll(queue);
        Assert.Equal(["1", "2", "3", "4", "10", "12"], values);
        Assert.Null(queue.Dequeue());
    }

    [Fact]
    public void FindByPriority_returns_the_first_match_in_the_order_of_the_heap()
    {
        var queue = new KeyPriorityQueue<int, string, int>();
        foreach (int priority in new[] { 1, 4, 2, 10, 12, 3 })
            queue.Enqueue(key: priority, value: $"{priority}", priority);

        // Only values with a priority up to this number are searched. The heap stores "4" before "2" and "3".
        const int MAX_PRIORITY = 9;
        Assert.Equal("4", queue.FindByPriority(MAX_PRIORITY, value => value != "1"));
        Assert.Null(queue.FindByPriority(MAX_PRIORITY, value => value == "10"));
    }

    /// <summary>
    /// The order follows from the binary heap in which the queue stores the values, not from the order in which they were
    /// added. Timers rely on it.
    /// </summary>
    [Fact]
    public void Values_with_the_same_priority_have_a_fixed_order()
    {
        var queue = new KeyPriorityQueue<int, string, int>();
        var changes = new List<string>();
        queue.firstElementChanged += (_, e) => changes.Add($"{e.OldFirstElement} -> {e.NewFirstElement}");

        for (int i = 1; i <= 4; i++)
            queue.Enqueue(key: i, value: $"{i}", priority: 0);
        Assert.Equal([" -> 1", "1 -> 2", "2 -> 3", "3 -> 4"], changes);

        Assert.Equal(["4", "2", "3", "1"], DequeueAll(queue));
    }

    private static List<string?> DequeueAll(KeyPriorityQueue<int, string, int> queue)
    {
        var values = new List<string?>();
        while (queue.Count > 0)
            values.Add(queue.Dequeue());
        return values;
    }
}
