namespace Kestrun.Tests.Core;

public sealed class EventTests : WorldTest
{
    private readonly KxEvent mEvent = new("test");
    private readonly List<string> mCalls = [];

    [Fact]
    public void Handlers_run_in_order_each_for_its_own_id_and_shape()
    {
        mEvent.Reg(1, (long a) => mCalls.Add($"first {a}"));
        mEvent.Reg(1, (long a) => mCalls.Add($"second {a}"));
        mEvent.Reg(1, (object?[] a) => mCalls.Add($"array {a.Length}"));
        mEvent.Reg(2, (long a) => mCalls.Add("other id"));
        mEvent.Exec(1, 7L);
        mEvent.Exec(3, 7L);
        Assert.Equal(["first 7", "second 7"], mCalls);
        mEvent.Clear();
        mEvent.Exec(1, 7L);
        Assert.Equal(2, mCalls.Count);
    }

    [Fact]
    public void The_same_method_registers_once_and_unregisters_by_a_new_handler_value()
    {
        var warnings = new List<string>();
        Engine.Log.Received += line => warnings.Add(line.Text);
        mEvent.Reg(1, new OneDelegate<long>(Note));
        mEvent.Reg(1, new OneDelegate<long>(Note));
        Step();
        Assert.Equal(["reapeat reg event:1"], warnings);
        mEvent.Exec(1, 7L);
        Assert.Single(mCalls);

        mEvent.Unreg(1, new OneDelegate<long>(Note));
        mEvent.Exec(1, 7L);
        mEvent.Reg(1, new OneDelegate<long>(Note));
        mEvent.Exec(1, 7L);
        Assert.Equal(2, mCalls.Count);
    }

    [Fact]
    public void What_handlers_change_counts_from_the_next_event_on()
    {
        OneDelegate<long> leaves = null!;
        leaves = _ =>
        {
            mCalls.Add("leaves");
            mEvent.Unreg(1, leaves);
            mEvent.Reg(1, new OneDelegate<long>(Note));
        };
        mEvent.Reg(1, leaves);
        mEvent.Exec(1, 7L);
        Assert.Equal(["leaves"], mCalls);
        mEvent.Exec(1, 8L);
        Assert.Equal(["leaves", "note 8"], mCalls);
    }

    [Fact]
    public void A_text_with_a_number_reaches_the_handlers_of_arrays()
    {
        object?[]? got = null;
        EventDispatcher.Instance.Register(KxEventType.OnFpsUpdate, args => got = args);
        EventDispatcher.Instance.Execute(KxEventType.OnFpsUpdate, "30", 5L);
        Assert.Equal(["30", 5L], got!);
    }

    private void Note(long value) => mCalls.Add($"note {value}");
}
