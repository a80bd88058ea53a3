using Kestrun.Game;

namespace Kestrun.Tests.Core;

public sealed class TimerTests : WorldTest
{
    private readonly List<string> mCalls = [];
    private readonly TimerManager mTimers = TimerManager.Instance;

    /// <summary>The clock begins to run a second after the start.</summary>
    public TimerTests() => Step(1, 1);

    [Fact]
    public void Timers_fire_when_due_and_repeat_for_each_time_that_passed()
    {
        Assert.Equal(1u, mTimers.AddTimer(200, 0, () => mCalls.Add("once")));
        Assert.Equal(2u, mTimers.AddTimer(50, 100, name => mCalls.Add(name), "repeated"));
        Step(1, 0.05f);
        Assert.Empty(mCalls);
        Step(1, 0.01f);
        Assert.Equal(["repeated"], mCalls);
        Step(1, 0.5f);
        Assert.Equal(6, mCalls.Count(c => c == "repeated"));
        Assert.Equal(1, mCalls.Count(c => c == "once"));
        mTimers.RemoveTimer(2);
        Step(1, 5);
        Assert.Equal(7, mCalls.Count);
    }

    [Fact]
    public void Without_a_delay_the_first_call_comes_at_once_and_the_next_with_the_tick()
    {
        mTimers.AddTimer(0, 0, () => mCalls.Add("now"));
        Assert.Single(mCalls);
        Step();
        Assert.Equal(2, mCalls.Count);
        Step(1, 5);
        Assert.Equal(2, mCalls.Count);
    }

    [Fact]
    public void A_timer_can_cancel_itself_and_a_failing_one_only_delays_the_others()
    {
        uint id = 0;
        id = mTimers.AddTimer(1, 1, () =>
        {
            mCalls.Add("self");
            mTimers.RemoveTimer(id);
        });
        mTimers.AddTimer(10, 0, () => throw new InvalidOperationException("a timer that fails on purpose"));
        mTimers.AddTimer(20, 0, () => mCalls.Add("after"));
        Step(1, 1);
        Assert.Equal(["self"], mCalls);
        Step();
        Assert.Equal(["self", "after"], mCalls);
        Assert.Contains("on purpose", Assert.Single(Errors));
    }

    [Fact]
    public void Removing_keeps_the_heap_in_order()
    {
        var queue = new KeyPriorityQueue<int, string, int>();
        foreach (int priority in new[] { 1, 10, 2, 11, 12, 3, 4 })
            queue.Enqueue(priority, $"{priority}", priority);
        Assert.Equal([1, 10, 2, 11, 12, 3, 4], queue.Keys);
        Assert.Equal("11", queue.Remove(11));
        Assert.Equal("4", queue.FindByPriority(9, v => v != "1"));

        var order = new List<string?>();
        while (queue.Count > 0)
            order.Add(queue.Dequeue());
        Assert.Equal(["1", "2", "3", "4", "10", "12"], order);
        Assert.Null(queue.Dequeue());
    }

    [Fact]
    public void Of_timers_due_together_the_heap_decides_the_order()
    {
        var queue = new KeyPriorityQueue<int, string, int>();
        var heads = new List<string>();
        queue.firstElementChanged += (_, e) => heads.Add($"{e.OldFirstElement}>{e.NewFirstElement}");
        for (int i = 1; i <= 4; i++)
            queue.Enqueue(i, $"{i}", 0);
        Assert.Equal([">1", "1>2", "2>3", "3>4"], heads);
        var order = new List<string?>();
        while (queue.Count > 0)
            order.Add(queue.Dequeue());
        Assert.Equal(["4", "2", "3", "1"], order);
    }
}
