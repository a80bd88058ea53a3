/*
 * Checks how events find their handlers: by event id and argument types, in the order of
 * registration, and with equal delegates counted as one. Most tests use a KxEvent of their own and
 * record calls as texts in mCalls, so one comparison covers the number, order and arguments of the
 * calls. The last test goes through the shared EventDispatcher instead.
 */
namespace Kestrun.Tests.Core;

public sealed class EventTests : WorldTest
{
    private const int EVENT_ID = 1;
    private const int OTHER_EVENT_ID = 2;
    private const int EVENT_ID_WITHOUT_HANDLERS = 3;

    private readonly KxEvent mEvent = new("test");
    private readonly List<string> mCalls = [];

    [Fact]
    public void An_event_calls_only_the_handlers_for_its_id_and_argument_types_in_order()
    {
        mEvent.Reg(EVENT_ID, (long a) => mCalls.Add($"first {a}"));
        mEvent.Reg(EVENT_ID, (long a) => mCalls.Add($"second {a}"));
        // A single long must not be wrapped into an array for this handler, so no "array 1" may
        // appear in the calls.
        mEvent.Reg(EVENT_ID, (object?[] a) => mCalls.Add($"array {a.Length}"));
        mEvent.Reg(OTHER_EVENT_ID, (long a) => mCalls.Add("other event"));

        mEvent.Exec(EVENT_ID, 7L);
        // An id that was never registered must be ignored without an exception.
        mEvent.Exec(EVENT_ID_WITHOUT_HANDLERS, 7L);

        Assert.Equal(["first 7", "second 7"], mCalls);
    }

    [Fact]
    public void After_Clear_an_event_calls_no_handlers()
    {
        mEvent.Reg(EVENT_ID, new OneDelegate<long>(AddCall));

        mEvent.Clear();
        mEvent.Exec(EVENT_ID, 7L);

        Assert.Empty(mCalls);
    }

    /// <summary>
    /// Each new delegate for the same method is another object, but events must treat all of them as one handler.
    /// </summary>
    [Fact]
    public void A_method_is_registered_only_once_and_can_be_removed_with_a_new_delegate()
    {
        var warnings = new List<string>();
        Engine.Log.Received += line => warnings.Add(line.Text);
        mEvent.Reg(EVENT_ID, new OneDelegate<long>(AddCall));
        mEvent.Reg(EVENT_ID, new OneDelegate<long>(AddCall));
        Step();
        Assert.Equal([$"reapeat reg event:{EVENT_ID}"], warnings);

        mEvent.Exec(EVENT_ID, 7L);
        Assert.Equal(["call 7"], mCalls);

        // Delegates are equal if they have the same target and method, so this new object removes
        // the registered one.
        mEvent.Unreg(EVENT_ID, new OneDelegate<long>(AddCall));
        mEvent.Exec(EVENT_ID, 8L);
        Assert.Equal(["call 7"], mCalls);

        // Registering again after the removal must work and not be taken for a repetition.
        mEvent.Reg(EVENT_ID, new OneDelegate<long>(AddCall));
        mEvent.Exec(EVENT_ID, 9L);
        Assert.Equal(["call 7", "call 9"], mCalls);
    }

    [Fact]
    public void If_a_handler_adds_or_removes_handlers_the_change_takes_effect_at_the_next_event()
    {
        // The lambda needs its own delegate to unregister itself. It captures the variable and
        // reads it only when it runs, after the assignment.
        OneDelegate<long> replaceItself = null!;
        replaceItself = value =>
        {
            mCalls.Add($"old handler {value}");
            mEvent.Unreg(EVENT_ID, replaceItself);
            // AddCall is added while event 7 is still being raised. It must miss that event, so
            // "call 7" never appears, and receive 8.
            mEvent.Reg(EVENT_ID, new OneDelegate<long>(AddCall));
        };
        mEvent.Reg(EVENT_ID, replaceItself);

        mEvent.Exec(EVENT_ID, 7L);
        Assert.Equal(["old handler 7"], mCalls);

        mEvent.Exec(EVENT_ID, 8L);
        Assert.Equal(["old handler 7", "call 8"], mCalls);
    }

    [Fact]
    public void An_event_with_a_text_and_a_number_calls_the_handlers_that_take_an_array()
    {
        object?[]? receivedArguments = null;
        EventDispatcher.Instance.Register(KxEventType.OnFpsUpdate, args => receivedArguments = args);

        EventDispatcher.Instance.Execute(KxEventType.OnFpsUpdate, "30", 5L);

        // The arguments arrive in one array, in their order and with their types: the number is
        // still a long.
        Assert.Equal(["30", 5L], receivedArguments!);
    }

    private void AddCall(long value) => mCalls.Add($"call {value}");
}
